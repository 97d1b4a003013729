/*
 * Opens the file viewer through the test screen and checks how it treats its file: what a download
 * saves, and whether its video stays quiet once another dialog has replaced it.
 */
import { expect, test, vi } from "vitest";
import { buildFileViewerModalState } from "../../files/viewer/viewer-record";
import { signedInState } from "../../testing/app-store";
import { find, openDialog } from "../../testing/dialog-screen";
import { PEER_KEY } from "../../testing/messages";

function openViewer(name: string, content: { standIn?: true; autoplay?: boolean }) {
  const file = { fileId: "f1", url: "blob:1", name, size: 100, mime: null };
  const place = { caption: null, chatKey: null, msgIdx: null };
  return openDialog(buildFileViewerModalState(signedInState(), { ...file, ...place, ...content }));
}

test("a viewer that shows a thumbnail saves the file itself", async () => {
  const { actions, host } = await openViewer("a.jpg", { standIn: true });
  expect(host.querySelector("a[download]")).toBeNull();
  find("[aria-label=Скачать]").click();
  expect(actions.onFileViewerDownload).toHaveBeenCalledWith("f1");
});

test("the forward picker does not start the video that was viewed before it", async () => {
  // The stub lets the calls be counted while nothing really plays.
  const play = vi.spyOn(HTMLMediaElement.prototype, "play").mockResolvedValue();
  const { store } = await openViewer("a.mp4", { autoplay: true });
  const video = find("video");
  store.set({ modal: { kind: "forward_select", forwardDraft: { key: PEER_KEY, preview: "a" } } });
  // The picker's code is imported on demand, so the check waits until that import has settled.
  await vi.dynamicImportSettled();
  // The one call is the viewer's own autoplay; the missing `src` shows that the old video was let
  // go.
  expect([play.mock.calls.length, video.hasAttribute("src")]).toEqual([1, false]);
});
