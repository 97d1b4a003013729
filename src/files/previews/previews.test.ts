/*
 * Drives the preview features through a complete fileRuntime and judges them by their effects:
 * which file ids were requested from the server and what the store then holds. A typical test
 * fills the device cache, draws preview buttons into the chat host and schedules a pass, then
 * moves the fake clock and lets pending work settle before it looks. The cache and the buttons
 * have to be in place before the pass runs, because the pass reads both. Helpers called without an
 * id work on f1, which is why so many expectations name it.
 */
import { expect, test, vi } from "vitest";
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { MIB } from "../../core/units";
import { putCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { stubFetch } from "../../testing/fakes/fake-fetch";
import { fileRuntime, settle } from "../../testing/file-runtime";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";

const PHOTO = { name: "photo.jpg", size: 10, mime: "image/jpeg" };
/**
 * Both limits lie well above the 30 or 40 photos used below, so the expected counts come from the
 * prefetch rules and not from a full queue.
 */
const ROOMY = { fileGetMax: 100, fileGetPrefetch: 100 };

/**
 * Counts from 1, so numbers(3) gives 1, 2, 3 and the ids start at f1.
 */
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1);
const photoLine = (n: number) => incoming(n, { attachment: { kind: "file", fileId: `f${n}`, ...PHOTO } });
/**
 * The id is used as it is, so the same helper stores a file under "f1" and a thumbnail under
 * "thumb:f1".
 */
const cachePhoto = (cacheId: string) =>
  putCachedFileBlob(SELF_ID, cacheId, new Blob(["0123456789"]), { ...PHOTO, w: 4, h: 3 });

/**
 * Later calls add to the same list of lines. After chatHost has been emptied, the next call starts
 * a new list.
 */
function drawPreview(chatHost: HTMLElement, fileId: string, top = 0): HTMLElement {
  const data = { "data-file-id": fileId, "data-file-kind": "image", "data-size": 10, "data-mime": PHOTO.mime };
  const button = buildElement("button", { class: "chat-file-preview", ...data });
  const lines = chatHost.firstElementChild ?? chatHost.appendChild(buildBlock("chat-lines"));
  lines.append(buildBlock("msg msg-attach", button));
  // The pass decides by this box whether a preview is near the screen, so top places it: 100 makes
  // it span 100 to 200.
  button.getBoundingClientRect = () => new DOMRect(0, top, 100, 100);
  return button;
}

test.each([
  ["the open chat", { peer: PEER_ID }, {}, 18],
  ["another chat", { room: "g1" }, {}, 8],
  ["a preview", { peer: PEER_ID, preview: true }, {}, 0],
  ["a follower tab", { peer: PEER_ID }, { netLeader: false }, 0],
])("a history page of %s prefetches its share of photos", (_, result, state, count) => {
  // The transfer already has a URL for f1, so the expected requests begin at f2: a count of 18
  // means f2 to f19.
  const { files, requested } = fileRuntime({ ...state, fileTransfers: [fileTransfer({ url: "blob:1" })] }, ROOMY);
  const document = { attachment: { kind: "file", file_id: "d1", name: "report.pdf" } };
  const photos = numbers(30).map((n) => {
    const photo = { attachment: { kind: "file", file_id: `f${n}`, ...PHOTO } };
    // Odd photos sit inside a forwarded message and even ones directly in the row, so both shapes
    // must be found for the ids to come out without gaps.
    return n % 2 ? { forward: photo } : photo;
  });
  files.prefetchHistoryMedia({ type: "history_result", ...result, rows: [document, ...photos] });
  expect(requested()).toEqual(numbers(count).map((n) => `f${n + 1}`));
});

test("previews near the screen come from the cache or else from the server, even when passes overlap", async () => {
  const { files, chatHost, store, record, requested } = fileRuntime();
  await Promise.all([cachePhoto("f1"), cachePhoto("thumb:f1")]);
  drawPreview(chatHost, "f1");
  drawPreview(chatHost, "f2", 100);
  drawPreview(chatHost, "f3", 200);
  // The second pass starts while the first is still reading the cache. It must neither ask the
  // server for f1, whose cached copy is on its way, nor ask for f2 twice.
  for (const _ of numbers(2)) {
    files.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews();
    expect(files.previewAutoFetchFeature.hasPendingActivityForUpdate()).toBe(true);
    vi.advanceTimersToNextFrame();
  }
  await settle();
  expect(record()).toMatchObject({ localId: "ft-cache-f1", status: "complete", url: expect.any(String) });
  expect(store.get().fileThumbs.f1).toMatchObject({ w: 4, h: 3 });
  expect(requested()).toEqual(["f2"]);
});

// The first frame starts loading f1. The next four find that load running and leave a single
// reminder between them. When f1 is done, one more pass reads the screen, where only f5 is left,
// so f2 to f4 are never requested.
test("what is on the screen does not wait for the photos that were scrolled past meanwhile", async () => {
  const { files, chatHost, requested } = fileRuntime();
  for (const n of numbers(5)) {
    chatHost.replaceChildren();
    drawPreview(chatHost, `f${n}`);
    files.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews();
    vi.advanceTimersToNextFrame();
  }
  await settle();
  expect(requested()).toEqual(["f1", "f5"]);
});

// At 20 MiB the download policy still admits the photo, and that alone lets the cached copy be
// opened. At 25 MiB neither rule admits it, so the cached file is passed over and f1 is requested
// because it has no thumbnail.
test.each([
  ["shows a photo that it would fetch for a preview", 20 * MIB, true, []],
  ["leaves a larger photo to its thumbnail", 25 * MIB, false, ["f1"]],
])("above the restore limit of a slow network, the cache %s", async (_, size, shown, asked) => {
  const { files, chatHost, record, requested } = fileRuntime({}, { slowNetwork: true, prefetchAllowed: false });
  await cachePhoto("f1");
  // Only the size that the button declares is changed. The cached blob keeps its 10 bytes, which
  // is enough because the restore rules go by the declared size.
  drawPreview(chatHost, "f1").dataset.size = String(size);
  files.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews();
  await settle();
  expect([Boolean(record()?.url), requested()]).toEqual([shown, asked]);
});

// With a thumbnail present and no empty mark on the button, only wantsInFull can still make the
// photo a candidate.
test.each([
  ["on a slow network is left with its thumbnail", true, []],
  ["is otherwise fetched in full", false, ["f1"]],
])("a photo that shows its thumbnail %s", async (_, slowNetwork, asked) => {
  const thumb = { url: "blob:thumb", mime: null, ts: 0, w: 4, h: 3, mediaW: null, mediaH: null };
  const { files, chatHost, requested } = fileRuntime({ fileThumbs: { f1: thumb } }, { slowNetwork });
  drawPreview(chatHost, "f1");
  files.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews();
  await settle();
  expect(requested()).toEqual(asked);
});

// Round one counts one failure, drops the URL and asks again. Round two brings the count to 2, the
// limit, so rounds two and three request nothing and f1 appears once in the list.
test("a picture that cannot be decoded is fetched once more and then left alone", async () => {
  const { files, chatHost, store, record, requested, receive, reportIncident } = fileRuntime();
  const downloads = stubFetch(() => new Response("0123456789"));
  const button = drawPreview(chatHost, "f1");
  for (const _ of numbers(3)) {
    // Each round puts the URL back, as if the file had arrived again, because the pass before
    // removed it.
    store.set({ fileTransfers: [fileTransfer({ ...PHOTO, status: "complete", url: "blob:1" })] });
    // An image with an address that is complete but has no width is what the pass takes for a
    // decoding failure. Both properties are read-only on a real image, so they are defined on the
    // element itself.
    const image = Object.defineProperties(buildElement("img", { class: "chat-file-img", src: "blob:1" }), {
      complete: { value: true },
      naturalWidth: { value: 0 },
    });
    button.replaceChildren(image);
    image.dispatchEvent(new Event("error"));
    await settle(5000);
    files.fileGet.finish("f1");
  }
  expect([button.textContent, record()?.url, requested()]).toEqual(["Фотофайл10 B", undefined, ["f1"]]);
  // Even an address offered by the server afterwards must not start a download once the loader has
  // given up.
  receive("file_url", { ...PHOTO, url: "/files/1" });
  await settle();
  expect(downloads).toEqual([]);
  expect(reportIncident).toHaveBeenCalledWith("media_preview_failed", expect.anything(), expect.anything());
});

test("a video that cannot be played keeps its thumbnail", async () => {
  const fileThumbs = { f1: { url: "blob:thumb", mime: null, ts: 0, w: 4, h: 3, mediaW: null, mediaH: null } };
  const fileTransfers = [fileTransfer({ name: "film.mp4", status: "complete", url: "blob:1" })];
  const { chatHost, store, record } = fileRuntime({ fileThumbs, fileTransfers });
  const video = buildElement("video", { class: "chat-file-video" });
  // The failure is read from the video element's error, so any object will do, although the button
  // itself still says "image".
  Object.defineProperty(video, "error", { value: {} });
  drawPreview(chatHost, "f1").replaceChildren(video);
  video.dispatchEvent(new Event("error"));
  await settle();
  expect([record()?.url, store.get().fileThumbs]).toEqual([undefined, fileThumbs]);
});

// Of f1 to f40 the newest 30 are f11 to f40. f40 comes from the cache, which leaves 29 requests,
// f39 down to f11. A tab that does not lead still restores f40 but requests nothing.
test.each([
  [true, 29],
  [false, 0],
])("the warm-up takes the newest 30 once, and prefetches only in the leading tab (%s)", async (netLeader, count) => {
  const conversations = { [PEER_KEY]: numbers(40).map(photoLine) };
  const { files, record, requested } = fileRuntime({ conversations, netLeader }, ROOMY);
  await cachePhoto("f40");
  // The second warm-up must add no requests.
  for (const _ of numbers(2)) {
    files.previewAutoFetchFeature.scheduleWarmupCachedPreviews();
    await settle(30_000);
  }
  expect(record("f40")).toMatchObject({ status: "complete", peer: PEER_ID });
  expect(requested()).toEqual(numbers(count).map((n) => `f${40 - n}`));
});

// Each answer lacks a thumbnail and may plan one more request. The seventeenth plans none, and the
// last 30 seconds would bring a late one to light.
test("a video without a thumbnail is asked about 16 times", async () => {
  const { receive, requested } = fileRuntime();
  for (const _ of numbers(17)) {
    receive("file_url", { name: "film.mp4", size: 100 * MIB, url: "/files/1" });
    await vi.advanceTimersByTimeAsync(10_500);
  }
  await settle(30_000);
  expect(requested()).toHaveLength(16);
});

// f0 is downloading and f1 is in memory, so both keep their thumbnails despite their age. With f0
// to f122 there are 123 in all; f2 is the oldest that may go, and its URL is the one revoked.
test("the oldest thumbnail makes room for a new one and is freed, unless its file is here or on its way", async () => {
  stubFetch(() => new Response("jpeg"));
  const inMemory = fileTransfer({ ...PHOTO, status: "complete", url: "blob:1" });
  const onItsWay = fileTransfer({ ...PHOTO, id: "f0", status: "downloading" });
  const fileThumbs = { f0: { url: "blob:0", ts: 0, mime: null, w: 4, h: 3, mediaW: null, mediaH: null } };
  const { store, receive } = fileRuntime({ fileThumbs, fileTransfers: [inMemory, onItsWay] }, { slowNetwork: true });
  const revoked = vi.spyOn(URL, "revokeObjectURL");
  for (const n of numbers(122)) {
    receive("file_url", { ...PHOTO, file_id: `f${n}`, thumb_url: "/thumbs/1", thumb_w: 4, thumb_h: 3 });
    // Waiting for each thumbnail fixes the order of arrival, and with it which one is the oldest.
    await vi.waitUntil(() => store.get().fileThumbs[`f${n}`], { interval: 1 });
  }
  expect(Object.keys(store.get().fileThumbs)).toEqual(["f0", "f1", ...numbers(120).map((n) => `f${n + 2}`)]);
  expect(revoked).toHaveBeenCalledTimes(1);
});

// The first attempt finds nothing in the cache and answers false. The second gives the transfer a
// URL for the viewer, yet its status must remain "error", since a local copy does not mean that
// the upload succeeded.
test("the viewer opens on a cached video, whose failed upload stays failed", async () => {
  const own = fileTransfer({ name: "film.mp4", direction: "out", status: "error" });
  const { files, store, record } = fileRuntime({ fileTransfers: [own] });
  const open = () => files.fileViewerCacheFeature.tryOpenFileViewerFromCache("f1", {});
  expect(await open()).toBe(false);
  await putCachedFileBlob(SELF_ID, "f1", new Blob(["film"]), { name: "film.mp4" });
  expect(await open()).toBe(true);
  expect(store.get().modal).toMatchObject({
    kind: "file_viewer",
    name: "film.mp4",
    autoplay: true,
    url: record()?.url,
  });
  expect(record()?.status).toBe("error");
});

test("a cached file neither reopens a viewer closed during the read nor replaces a newer dialog", async () => {
  const { files, store } = fileRuntime({ fileTransfers: [fileTransfer({ name: "a.png" })] });
  const open = () => files.fileViewerCacheFeature.tryOpenFileViewerFromCache("f1", {});
  await putCachedFileBlob(SELF_ID, "f1", new Blob(["picture"]), { name: "a.png" });
  await open();
  for (const modal of [null, { kind: "update" } as const]) {
    // The read is left unfinished on purpose, so that the dialog changes between its start and its
    // end.
    const reading = open();
    store.set({ modal });
    await reading;
    expect(store.get().modal).toBe(modal);
  }
});
