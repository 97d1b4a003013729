/*
 * Exercises the media click handlers against a signed-in store and fake collaborators. The fakes
 * write each call into one list, so a test checks which steps ran and in what order by comparing
 * that list. The cases cover the choice of source for the viewer, inline videos that cannot play,
 * and voice notes that are offered or have arrived meanwhile.
 */
import { expect, test, vi } from "vitest";
import { type Attributes, buildElement } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import { signedInStore } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { PEER_ID, PEER_KEY } from "../../testing/messages";
import { createChatSurfaceMediaActions } from "./media-actions";

/**
 * Every test gets a fresh store and list. The state passed in overrides the signed-in defaults,
 * for instance to drop the connection.
 */
function mediaActions(state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  const done: string[] = [];
  const actions = createChatSurfaceMediaActions({
    store,
    showToast: vi.fn(),
    closeMobileSidebar: vi.fn(),
    fileViewer: {
      // Only index 0 opens successfully; another index is recorded and then refused, which sends
      // the handler on to its fallback.
      async openFromMessageIndex(chatKey, msgIdx) {
        done.push(`line ${chatKey} ${msgIdx}`);
        return msgIdx === 0;
      },
      show: ({ url }) => done.push(`view ${url}`),
    },
    // Only the id "cached" is found in the cache, so "f" has to go on to the network.
    tryOpenFileViewerFromCache: async (fileId) => fileId === "cached",
    setPendingFileViewer: ({ fileId }) => done.push(`await ${fileId}`),
    enqueueFileGet: (fileId) => done.push(`get ${fileId}`),
    fileOffersAccept: (fileId) => done.push(`accept ${fileId}`),
  });
  return { store, done, ...actions };
}

const file = { "data-file-id": "f" };

// The rows follow the order of the sources. Index 0 opens at its line; index 9 is refused there
// and falls back to the URL; without an index the finished transfer supplies "blob:b". The cached
// file opens although the connection is down, while an uncached one only sets the status. The last
// row is connected and has no local source, so it is recorded as pending before it is fetched.
test.each<[Attributes, Partial<AppState>, string[], string]>([
  [{ ...file, "data-msg-idx": 0 }, {}, [`line ${PEER_KEY} 0`], ""],
  [{ "data-url": "blob:a", "data-msg-idx": 9 }, {}, [`line ${PEER_KEY} 9`, "view blob:a"], ""],
  [file, { fileTransfers: [fileTransfer({ id: "f", url: "blob:b" })] }, ["view blob:b"], ""],
  [{ "data-file-id": "cached" }, { conn: "disconnected" }, [], ""],
  [file, { conn: "disconnected" }, [], "Нет соединения"],
  [file, {}, ["await f", "get f"], "Скачивание: файл"],
])("the preview %j opens from the nearest source (%#)", async (attributes, state, steps, status) => {
  const { store, done, handleOpenFileViewerClick } = mediaActions(state);
  await handleOpenFileViewerClick(buildElement("button", attributes));
  expect([done, store.get().status]).toEqual([steps, status]);
});

// A refusal by the browser falls back to the viewer, but an aborted start does not. The button
// ends as "paused" in both cases, because the mocked play never starts the video.
test.each([
  ["NotAllowedError", [`line ${PEER_KEY} 0`]],
  ["AbortError", []],
])("an inline video that fails to start with %s leads to %j", async (name, steps) => {
  const { done, handleMediaToggleClick } = mediaActions();
  const [button, video] = [buildElement("button", { "data-msg-idx": 0 }), buildElement("video")];
  vi.spyOn(video, "play").mockRejectedValue(new DOMException("", name));
  await handleMediaToggleClick(button, video);
  expect([done, button.dataset.videoState]).toEqual([steps, "paused"]);
});

test("a clip whose picture the browser cannot decode opens in the viewer, and does not play unseen and unheard", async () => {
  const { done, handleMediaToggleClick } = mediaActions();
  // Both properties are read-only on a video element, so they are defined on the instance. Ready
  // state 4 with width 0 stands for loaded data without a visible picture.
  const video = Object.defineProperties(buildElement("video"), { readyState: { value: 4 }, videoWidth: { value: 0 } });
  await handleMediaToggleClick(buildElement("button", { "data-msg-idx": 0 }), video);
  expect([done, video.paused]).toEqual([[`line ${PEER_KEY} 0`], true]);
});

test("an offered voice note is accepted before it is fetched, and can be tried again later", () => {
  vi.useFakeTimers();
  const offer = { id: "f", from: PEER_ID, name: "voice.ogg", size: 1, room: null };
  const { done, handleVoicePlaceholderClick } = mediaActions({ fileOffersIn: [offer] });
  const button = buildElement("button");
  // The note has to be in the document: a detached one would be taken as replaced, and its button
  // would not be enabled again.
  handleVoicePlaceholderClick(button, document.body.appendChild(buildElement("div", file, [button])));
  // At 9999 ms the zero-delay fetch has run but the 10,000 ms retry timer has not; one more
  // millisecond releases the button.
  vi.advanceTimersByTime(9999);
  expect([done, button.disabled]).toEqual([["accept f", "get f"], true]);
  vi.advanceTimersByTime(1);
  expect(button.disabled).toBe(false);
});

test("a voice note that arrives while the code of the click is loading is played", () => {
  const { done, handleVoicePlaceholderClick } = mediaActions();
  const play = buildElement("button", { class: "chat-voice-play" });
  const clicks = vi.fn();
  play.addEventListener("click", clicks);
  document.body.append(buildElement("div", { ...file, class: "chat-voice" }, [play]));
  const clicked = buildElement("button");
  // This placeholder is never attached, which is how the handler recognises that a player has
  // replaced it. The empty list shows that nothing was accepted or fetched.
  handleVoicePlaceholderClick(clicked, buildElement("div", file, [clicked]));
  expect(clicks).toHaveBeenCalledOnce();
  expect(done).toEqual([]);
});
