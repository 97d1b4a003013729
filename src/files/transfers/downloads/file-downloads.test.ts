/*
 * Plays the server, the network and the service worker to the file features, and checks what the
 * user ends up with: the file's record, the status line, the saved copies, the cache and the
 * requests sent. A typical test builds an app with `fileRuntime`, makes a wish through
 * `beginDownload` or `enqueue`, feeds in the server's frames with `receive`, and lets `settle` run
 * the waiting work before it looks. Frames and records that name no file mean "f1". The groups
 * follow the ways that bytes can travel: over HTTP, through the socket, and on into a stream of
 * the worker.
 */
import { describe, expect, test, vi } from "vitest";
import { sleep } from "../../../core/async/sleep";
import type { StreamOutcome } from "../../../core/platform/service-worker/protocol";
import { dispatchPwaEvent, type PwaEventName } from "../../../core/platform/service-worker/window-events";
import { MIB } from "../../../core/units";
import { putCachedFileBlob } from "../../../persistence/file-cache/blob-cache";
import { ONLINE, OUTAGE } from "../../../testing/app-store";
import { emptyResponse, stubFetch } from "../../../testing/fakes/fake-fetch";
import { fakeServiceWorker } from "../../../testing/fakes/fake-service-worker";
import { fileRuntime, settle } from "../../../testing/file-runtime";
import { fileTransfer } from "../../../testing/file-transfers";
import { incoming, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";

/**
 * The size equals the length of `BYTES`, so a body made of `BYTES` counts as whole, and five bytes
 * of it are 50 percent.
 */
const REPORT = { name: "report.pdf", size: 10, mime: "application/pdf" };
const ADDRESS = { ...REPORT, url: "/files/1" };
const FILE_OF_LINE = { kind: "file", fileId: "f1", ...REPORT } as const;
/** A chat that shows two files. */
const CHAT = {
  conversations: {
    [PEER_KEY]: ["f0", "f1"].map((fileId, at) => incoming(at + 1, { attachment: { ...FILE_OF_LINE, fileId } })),
  },
};
/**
 * The address ends in 1, by which `serveSlowly` tells requests for the photo from those for the
 * note.
 */
const PHOTO = { name: "photo.jpg", size: 10, mime: "image/jpeg", url: "/files/1" };
/**
 * At 10,000 bytes a block, `serveSlowly` needs twenty blocks for this size.
 */
const LARGE_PHOTO = { ...PHOTO, size: 200_000 };
const THUMB = { thumb_url: "/thumbs/1", thumb_w: 4, thumb_h: 3 };
const BYTES = "0123456789";
/**
 * A minute outlasts the silence after which these tests expect a request or a half-received file
 * to be given up.
 */
const LONG_MS = 60_000;

/** A photo of 200 KB comes in blocks of 10 KB, and a note as a whole. Answers where the requests for the photo began. */
function serveSlowly({ blockMs = 1000, ETag = '"v1"', noteMs = 0 }) {
  const { size } = LARGE_PHOTO;
  const requests = stubFetch(async ({ url, headers: { Range = "" } }) => {
    // The note's answer is held back for `noteMs`, which sets how long the wanted file competes
    // with the photo.
    if (url.endsWith("note")) return sleep(noteMs).then(() => new Response(BYTES));
    // "bytes=40000-" gives 40000. Without a Range header nothing matches, and the body starts at
    // 0.
    let at = Number(/\d+/.exec(Range) ?? 0);
    // For a start at 40000 this is "bytes 40000-199999/200000". An empty `Range` stays an empty
    // string, and spreading that below adds no header.
    const range = Range && { "Content-Range": `bytes ${at}-${size - 1}/${size}` };
    const stream = new ReadableStream({
      async pull(controller) {
        // The wait before each block sets the speed of the link: 1000 ms makes 10 KB a second, 100
        // ms makes 100 KB a second.
        await sleep(blockMs);
        // The body closes one pull after its last block, so a whole photo takes 21 waits, or 21
        // seconds at the default speed.
        if (at < size) controller.enqueue(new Uint8Array(10_000));
        else controller.close();
        at += 10_000;
      },
    });
    return new Response(stream, { status: Range ? 206 : 200, headers: { ETag, ...range } });
  });
  // The list is read when the test asks for it, as the requests come later. A request from the
  // beginning shows as undefined, a resumed one as its Range header.
  return () => requests.filter(({ url }) => url.endsWith("1")).map(({ headers }) => headers.Range);
}

const serveBytes = () => stubFetch(() => new Response(BYTES));
const neverAnswer = () => stubFetch(() => new Promise(() => {}));

/** The user has asked to save a file that the chat knows. */
async function saving() {
  // The record has no address, nothing is cached, and 10 bytes are far below the 8 MiB from which
  // a stream is used. So `beginDownload` notes the wish to save and sends one file_get, which
  // later counts of `sent` and `requested` include.
  const app = fileRuntime({ fileTransfers: [fileTransfer(REPORT)] });
  await app.files.fileDownloadActions.beginDownload("f1");
  return app;
}

// With "blob:1" the copy comes from memory, and without an address it comes from the device cache.
// Both ways have to share the same guard against a second click.
test.each([["blob:1"], [undefined]])("a double click saves one copy of a file with the address %s", async (url) => {
  const { files, saved } = fileRuntime({ fileTransfers: [fileTransfer({ ...REPORT, status: "complete", url })] });
  await putCachedFileBlob(SELF_ID, "f1", new Blob([BYTES]), REPORT);
  // Both calls start before either ends. Without an address, each of them reads the cache and
  // reaches the save, so only the spacing by file id can drop the second copy.
  await Promise.all([1, 2].map(() => files.fileDownloadActions.beginDownload("f1")));
  expect(saved).toHaveLength(1);
});

// A completed record answers a request only while it still has an address, and `recover` asks the
// server even then. `feedStream` passes `recover` too.
test.each([
  ["is at hand is not asked for", "blob:1", false, []],
  ["has been evicted since is asked for again", undefined, false, ["f1"]],
  ["proved unusable is asked for again", "blob:1", true, ["f1"]],
])("a completed file that %s", (_, url, recover, expected) => {
  const { files, requested } = fileRuntime({ fileTransfers: [fileTransfer({ ...REPORT, status: "complete", url })] });
  files.fileGet.enqueue("f1", { recover });
  expect(requested()).toEqual(expected);
});

test.each([
  ["the file's address", "file_url", { url: "/files/1" }],
  ["the file itself, through the socket", "file_download_begin", {}],
])("an offer that another tab has accepted leaves the list with %s", (_, type, answer) => {
  const offer = { id: "f1", from: "7", room: null, name: "a.zip", size: 900 * MIB };
  const { store, receive } = fileRuntime({ fileOffersIn: [offer] });
  receive(type, { ...offer, ...answer });
  // No record is made either, because this tab has not asked for the file.
  expect(store.get()).toMatchObject({ fileOffersIn: [], fileTransfers: [] });
});

// In this group the server answers a file_get with a file_url frame, and the page fetches the
// bytes from that address.
describe("over HTTP", () => {
  test("a saved file is confirmed, cached, and saved again later without a request", async () => {
    const requests = serveBytes();
    const { files, store, receive, sent, saved, record } = await saving();
    receive("file_url", ADDRESS);
    // The repeated address must not start a second fetch, which the single request counted at the
    // end proves.
    receive("file_url", ADDRESS);
    await settle();
    expect(record()).toMatchObject({ status: "complete", progress: 100 });
    expect(store.get().status).toBe("Файл готов: report.pdf");

    // Dropping the record also drops the address of the copy in memory, so the next save has to
    // come from the device cache.
    store.set({ fileTransfers: [] });
    await files.fileDownloadActions.beginDownload("f1");
    expect(await Promise.all(saved.map(({ blob }) => blob?.text()))).toEqual([BYTES, BYTES]);
    // The second save is neither requested nor confirmed again, as the server has no part in it.
    expect(sent.map(({ type }) => type)).toEqual(["file_get", "file_downloaded"]);
    expect(requests).toHaveLength(1);
  });

  test("a large file is joined piece by piece as it comes", async () => {
    let sent = 0;
    const body = new ReadableStream({
      // The five blocks are filled with the codes 65 to 69, the letters A to E, so that a lost or
      // misplaced block shows in the text.
      pull: (controller) => (sent < 5 ? controller.enqueue(new Uint8Array(MIB).fill(65 + sent++)) : controller.close()),
    });
    stubFetch(() => new Response(body));
    const blocksJoined: number[] = [];
    class WatchedBlob extends Blob {
      constructor(parts: BlobPart[] = [], options?: BlobPropertyBag) {
        super(parts, options);
        // Only raw byte blocks are counted. Parts that are Blobs already have been joined earlier.
        blocksJoined.push(parts.filter((part) => part instanceof Uint8Array).length);
      }
    }
    vi.stubGlobal("Blob", WatchedBlob);
    const { receive, saved } = await saving();
    receive("file_url", { ...ADDRESS, size: 5 * MIB });
    await settle();
    // The first Blob joins four blocks of 1 MiB while the body is still coming, and the second
    // takes the one that is left. A single Blob at the end would give one entry of 5.
    expect(blocksJoined).toEqual([4, 1]);
    // Each run of equal letters shrinks to one letter, which turns five million characters into a
    // string that can be compared.
    expect((await saved[0]?.blob?.text())?.replace(/(.)\1+/g, "$1")).toBe("ABCDE");
  });

  // In the second row the Content-Length agrees with the three bytes of the body. It is the size
  // of 10 in the address frame that shows the body to be incomplete.
  test.each([
    ["a refused address", () => emptyResponse(404), "http_404"],
    [
      "a body that is shorter than announced",
      () => new Response("012", { headers: { "Content-Length": "3" } }),
      "incomplete_body",
    ],
  ])("%s falls back to the socket once, and is an error the second time", async (_, respond, reason) => {
    stubFetch(respond);
    const { store, receive, sent, saved, record, reportIncident, cache } = await saving();
    receive("file_url", ADDRESS);
    await settle(1000);
    // The repeated request names no transport, which leaves the server to send the file through
    // the socket. A request that invites an address carries `transport: "http"`.
    expect(sent.at(-1)).toEqual({ type: "file_get", file_id: "f1" });
    expect(store.get().status).toBe(`HTTP-скачивание недоступно (${reason}). Резервный канал…`);

    // The server offers an address once more in spite of the fallback. A second failure must end
    // the download, or the two sides could go round for ever.
    receive("file_url", ADDRESS);
    await settle(LONG_MS);
    expect(record()).toMatchObject({ status: "error", error: "download_failed" });
    expect(reportIncident).toHaveBeenCalledWith(
      "file_download_failed",
      expect.objectContaining({ reason }),
      expect.anything(),
    );
    // The two frames are the first request and the fallback. A failed file is neither confirmed,
    // nor cached, nor saved.
    expect([saved.length, cache.size, sent.length]).toEqual([0, 0, 2]);
  });

  test("a background download that fails neither falls back nor writes a status", async () => {
    stubFetch(() => emptyResponse(404));
    const { store, receive, sent, record } = fileRuntime(CHAT);
    receive("file_url", PHOTO);
    await settle();
    // The record keeps the error, but the status line stays empty, because nobody has asked for
    // this photo.
    expect([record()?.status, store.get().status, sent]).toEqual(["error", "", []]);
  });

  test("once a download manager has taken a document, the next ones wait for the user, and photos still come", async () => {
    // An empty 204 answer is how the page finds out that a download manager has taken the file.
    // Only the address of the photo brings real bytes.
    const requests = stubFetch(({ url }) => (url.endsWith("photo") ? new Response(BYTES) : emptyResponse(204)));
    const { receive, record } = fileRuntime(CHAT);
    receive("file_url", { ...ADDRESS, file_id: "f0" });
    receive("file_url", ADDRESS);
    await settle();
    receive("file_url", ADDRESS);
    await settle();
    // The single request is the one for f0. The address of f1 is not fetched, even when it comes a
    // second time, and neither document leaves a record behind.
    expect([record("f0"), record("f1"), requests.length]).toEqual([undefined, undefined, 1]);

    receive("file_url", { ...PHOTO, url: "/photo" });
    await settle();
    expect(record()?.status).toBe("complete");
  });

  // The last column lists the paths that may be fetched. The thumbnail comes in every row, and the
  // photo itself only if it is small enough, still in the chat, and in a leader tab on a good
  // network.
  test.each([
    ["a photo", PHOTO, {}, {}, ["/files/1", "/thumbs/1"]],
    ["a photo above every limit", { ...PHOTO, size: 40 * MIB }, {}, {}, ["/thumbs/1"]],
    ["a photo whose message was deleted", PHOTO, { conversations: {} }, {}, ["/thumbs/1"]],
    ["a photo in a follower tab", PHOTO, { netLeader: false }, {}, ["/thumbs/1"]],
    ["a photo on a slow network", PHOTO, {}, { slowNetwork: true }, ["/thumbs/1"]],
  ])("an unasked address of %s fetches only what it should", async (_, file, state, caps, paths) => {
    const requests = serveBytes();
    const { store, receive, sent, record } = fileRuntime({ ...CHAT, ...state }, caps);
    receive("file_url", { ...file, ...THUMB });
    await settle();
    expect(requests.map(({ url }) => new URL(url).pathname).sort()).toEqual(paths);
    expect(store.get().fileThumbs.f1).toMatchObject({ w: 4, h: 3, mime: expect.any(String) });
    // Two paths mean that the photo was fetched as well, so its record is complete. With the
    // thumbnail alone there is no record, and in no row is the user told anything.
    expect([record()?.status, store.get().status, sent]).toEqual([paths.length > 1 ? "complete" : undefined, "", []]);
  });

  test("a click moves a waiting background download past a stuck one, and opens the viewer on it", async () => {
    stubFetch(({ url }) => (url.endsWith("stuck") ? new Promise(() => {}) : new Response(BYTES)));
    const { files, store, receive, record } = fileRuntime(CHAT);
    receive("file_url", { ...PHOTO, file_id: "f0", url: "/stuck" });
    receive("file_url", PHOTO);
    await settle();
    // The fetch for f1 would be answered at once, so a record that is still "downloading" shows
    // that f1 waits behind f0. A waiting download is already marked this way.
    expect(record()?.status).toBe("downloading");

    // The viewer's wish is set before the request, so that the end of the download finds it and
    // opens the viewer with the address from the record.
    files.setPendingFileViewer({ ...PHOTO, fileId: "f1", caption: null, chatKey: null, msgIdx: null });
    files.fileGet.enqueue("f1");
    await settle();
    expect(store.get()).toMatchObject({
      status: "Файл готов: photo.jpg",
      modal: { kind: "file_viewer", url: record()?.url },
    });
  });

  // At 10 KB a second the photo pauses after four blocks and goes on from byte 40000. In the
  // second row the note takes 600 seconds and the test lasts 120, so the photo must resume while
  // the note is still coming. In the last row the ETag is weak, and HTTP allows no byte range to
  // be continued on a weak one, so a pause could cost all that has come.
  test.each([
    ["pauses on a slow link while a file that the user wants comes", 10, 1000, '"v1"', [undefined, "bytes=40000-"]],
    ["pauses but once beside a large one", 600, 1000, '"v1"', [undefined, "bytes=40000-"]],
    ["is not interrupted on a quick link", 10, 100, '"v1"', [undefined]],
    ["is not interrupted if it might have to start again", 10, 1000, 'W/"v1"', [undefined]],
  ])("a background download %s", async (_, seconds, blockMs, ETag, ranges) => {
    const rangesAsked = serveSlowly({ blockMs, ETag, noteMs: seconds * 1000 });
    const { files, receive, record } = fileRuntime(CHAT);
    receive("file_url", LARGE_PHOTO);
    files.fileGet.enqueue("f0");
    receive("file_url", { ...ADDRESS, file_id: "f0", url: "/note" });
    await settle(2 * LONG_MS);
    expect(record()?.status).toBe("complete");
    expect(rangesAsked()).toEqual(ranges);
  });

  test("a photo that has waited for its turn goes first as soon as the user wants it", async () => {
    const rangesAsked = serveSlowly({ blockMs: 5000, noteMs: 10_000 });
    const { files, receive, record } = fileRuntime(CHAT);
    receive("file_url", LARGE_PHOTO);
    // The photo f1 is running already, so f0 has to wait, although its own answer would take only
    // 10 seconds.
    receive("file_url", { ...PHOTO, file_id: "f0", url: "/note" });
    await settle(LONG_MS);
    files.fileGet.enqueue("f0");
    await settle(LONG_MS);
    expect(record("f0")?.status).toBe("complete");
    // Thirteen blocks had come by the time of the pause. The large photo then asks for the rest,
    // not for the whole file again.
    expect(rangesAsked()).toEqual([undefined, "bytes=130000-"]);
  });

  // The last column is the range asked for after the reconnect. Undefined means that the first
  // request ran through to the end.
  test.each([
    ["a background download pauses while the user is signed in again", "connecting", false, "bytes=40000-"],
    ["a background download does not wait for the end of an outage", "disconnected", false, undefined],
    ["a download that the user wants does not pause", "connecting", true, undefined],
  ] as const)("on a slow link, %s", async (_, conn, isAsked, range) => {
    const rangesAsked = serveSlowly({});
    const { files, store, receive, record } = fileRuntime(CHAT);
    if (isAsked) files.fileGet.enqueue("f1");
    receive("file_url", LARGE_PHOTO);
    // The download has to be under way before the connection changes, or there would be nothing to
    // pause.
    await settle(1000);
    store.set({ ...OUTAGE, conn });
    await settle(LONG_MS);
    // One request is seen in every row, paused or not. An undisturbed photo needs about 21 seconds
    // and is finished within this minute, so the rows differ only after the reconnect.
    expect(rangesAsked()).toEqual([undefined]);
    store.set(ONLINE);
    await settle(LONG_MS);
    expect(rangesAsked()).toEqual(range ? [undefined, range] : [undefined]);
    expect(record()?.status).toBe("complete");
  });

  test("a click during the thumbnail's fetch still brings the whole file", async () => {
    serveBytes();
    // A follower tab fetches just the thumbnail from an unasked address, so the photo itself is
    // not under way when the click comes.
    const { files, receive, record } = fileRuntime({ netLeader: false });
    receive("file_url", { ...PHOTO, ...THUMB });
    files.fileGet.enqueue("f1");
    await settle();
    // This is the server's answer to the click. The job for the thumbnail must not swallow it as a
    // repeated address.
    receive("file_url", PHOTO);
    await settle();
    expect(record()?.status).toBe("complete");
  });

  test("another tab's socket frames leave a running job alone, and a logout ends it without a word", async () => {
    let fail = () => {};
    // The fetch stays open until the test calls `fail`, which is set only once the fetch has
    // begun. Hence the `settle` before the frames.
    stubFetch(() => new Promise((_, reject) => (fail = () => reject(new TypeError("aborted")))));
    const { files, receive, record, reportIncident } = await saving();
    receive("file_url", ADDRESS);
    await settle();
    receive("file_download_begin", REPORT);
    receive("file_chunk", { data: btoa(BYTES) });
    receive("file_download_complete");
    files.reset();
    // The fetch breaks off after the reset. Its error belongs to a job that no longer exists, so
    // it may change no record and report no incident.
    fail();
    await settle();
    expect(record()).toMatchObject({ status: "downloading", progress: 0 });
    expect(reportIncident).not.toHaveBeenCalled();
  });
});

describe("through the socket", () => {
  type App = Awaited<ReturnType<typeof saving>>;

  async function halfReceived() {
    const app = await saving();
    app.receive("file_download_begin", REPORT);
    // Chunks travel as base64 text. Five of the ten bytes give the progress of 50.
    app.receive("file_chunk", { data: btoa("01234") });
    expect(app.record()).toMatchObject({ status: "downloading", progress: 50 });
    return app;
  }

  test("the chunks are joined and saved, and nothing is confirmed", async () => {
    const { receive, saved, sent } = await halfReceived();
    receive("file_chunk", { data: btoa("56789") });
    receive("file_download_complete");
    expect(await saved[0]?.blob?.text()).toBe(BYTES);
    // The only frame sent is the file_get. Unlike a download over HTTP, one through the socket
    // sends no file_downloaded.
    expect(sent).toHaveLength(1);
  });

  test.each([
    [
      "an unreadable chunk",
      ({ receive }: App) => receive("file_chunk", { data: "%%%" }) && receive("file_download_complete"),
    ],
    ["a lost connection", ({ store }: App) => store.set(OUTAGE)],
    ["silence", () => settle(LONG_MS)],
  ])("%s is an error that can be retried", async (_, disturb) => {
    const app = await halfReceived();
    await disturb(app);
    // A late end of the transfer must not turn the failed half into a complete file.
    app.receive("file_download_complete");
    await settle();
    expect(app.record()).toMatchObject({ status: "error", error: "download_failed" });
    expect([app.store.get().status, app.saved.length, app.cache.size]).toEqual(["Ошибка файла: download_failed", 0, 0]);

    // Only the row with the lost connection needs this, as a retry can ask the server only when
    // online.
    app.store.set(ONLINE);
    await app.files.fileDownloadActions.beginDownload("f1");
    expect(app.requested()).toEqual(["f1", "f1"]);
  });
});

describe("a server that sends whole files in place of their addresses", () => {
  const FILM = { name: "film.mp4", size: 40 * MIB, mime: "video/mp4" };

  test("is asked for no other large file just for its preview", () => {
    const files = { f0: FILM, f1: FILM, f2: REPORT };
    const lines = Object.entries(files).map(([fileId, file], at) =>
      incoming(at + 1, { attachment: { kind: "file", fileId, ...file } }),
    );
    const { files: runtime, receive, record, requested } = fileRuntime({ conversations: { [PEER_KEY]: lines } });
    runtime.fileGet.enqueue("f1", { silent: true });
    receive("file_download_begin", FILM);
    // The request was silent, so a whole film that arrives in answer is not taken in, and no
    // record appears.
    expect(record()).toBeUndefined();
    for (const fileId of Object.keys(files)) runtime.fileGet.enqueue(fileId, { silent: true });
    // Having seen a film come whole, the app asks for neither f0 nor f1 again. The report of 10
    // bytes is still asked for, because its size costs little.
    expect(requested()).toEqual(["f1", "f2"]);

    // A request that is not silent comes from the user, so it passes the limit, and this time the
    // film is received.
    runtime.fileGet.enqueue("f1");
    receive("file_download_begin", FILM);
    expect([record()?.status, requested()]).toEqual(["downloading", ["f1", "f2", "f1"]]);
  });

  test("is believed about an accepted file, and the next large one waits for the user", () => {
    vi.spyOn(document, "hasFocus").mockReturnValue(true);
    const { receive, record, store } = fileRuntime();
    receive("file_offer", { from: PEER_ID, ...FILM });
    receive("file_download_begin", FILM);
    expect(record()?.status).toBe("downloading");
    // The first film was taken without a click, but it came whole through the socket. So the
    // second one stays in the list of offers until the user decides.
    receive("file_offer", { from: PEER_ID, ...FILM, file_id: "f2" });
    expect(store.get().fileOffersIn).toMatchObject([{ id: "f2" }]);
  });
});

describe("the gateway's refusals", () => {
  const sentAgo = (seconds: number) => incoming(1, { ts: Date.now() / 1000 - seconds, attachment: FILE_OF_LINE });

  // A file sent a minute ago may still be on its way up, so "not_found" leads to waiting and a
  // second request. After two hours the same answer is final, and so is "blocked" at any age shown
  // here. A reason of 300 letters is cut to 255.
  test.each([
    [60, { reason: "not_found" }, "offering", "Ожидаем файл от отправителя", 2],
    [7200, { reason: "not_found" }, "error", "Ошибка файла: not_found", 1],
    [60, { reason: "blocked", peer: "7" }, "error", "Ошибка файла: blocked (7)", 1],
    [60, { reason: "я".repeat(300) }, "error", `Ошибка файла: ${"я".repeat(255)}`, 1],
  ] as const)("a file sent %i seconds ago, told %j", async (age, error, after, status, requests) => {
    const { files, store, receive, record, requested } = fileRuntime({ conversations: { [PEER_KEY]: [sentAgo(age)] } });
    files.fileGet.enqueue("f1");
    receive("file_error", error);
    await settle(2000);
    expect([record()?.status, store.get().status, requested().length]).toEqual([after, status, requests]);
  });

  test("a file asked for during its upload is saved once it is there", async () => {
    serveBytes();
    const { files, receive, saved } = fileRuntime({ conversations: { [PEER_KEY]: [sentAgo(60)] } });
    await files.fileDownloadActions.beginDownload("f1");
    // The wish to save has to outlive several refusals, with 5 seconds after each, until the
    // address arrives.
    for (let answers = 0; answers < 3; answers++) {
      receive("file_error", { reason: "not_found" });
      await settle(5000);
    }
    receive("file_url", ADDRESS);
    await settle();
    expect(saved.map(({ name }) => name)).toEqual([REPORT.name]);
  });

  test("a preview is asked for at once when the server says that it is ready, but not each time it says so", async () => {
    const { files, receive, requested } = fileRuntime(CHAT);
    const askForPreview = () => files.fileGet.enqueue("f1", { priority: "prefetch", silent: true });
    const refuse = () => receive("file_error", { reason: "not_found" });
    askForPreview();
    refuse();
    askForPreview();
    // The second call comes right after a refusal and sends nothing. Only the server's word that
    // the preview is ready cuts the wait short.
    expect(requested()).toHaveLength(1);
    receive("file_preview_ready");
    expect(requested()).toHaveLength(2);

    // The server keeps saying "ready" and then refusing. The loop stops at the first "ready" that
    // brings no request, and 20 rounds keep it from running for ever.
    for (let repeats = 0; repeats < 20; repeats++) {
      const before = requested().length;
      refuse();
      receive("file_preview_ready");
      if (requested().length === before) break;
    }
    // Two requests were made before the loop, so at most three more may follow.
    expect(requested().length).toBeLessThan(6);
  });

  test("an error of an unasked preview leaves a delivered own file alone, as does one of a download", async () => {
    const own = fileTransfer({ direction: "out", status: "uploaded", progress: 100 });
    const { files, store, receive, record } = fileRuntime({ fileTransfers: [own] });
    files.fileGet.enqueue("f1", { priority: "prefetch", silent: true });
    receive("file_error", { reason: "blocked" });
    expect([record(), store.get().status]).toEqual([own, ""]);

    files.fileGet.enqueue("f1");
    receive("file_download_begin", REPORT);
    expect(record()?.status).toBe("downloading");
    receive("file_error", { reason: "blocked" });
    // The failed download puts the record back to "uploaded", the status it had before. The error
    // goes to the status line this time, because the user had asked.
    expect([record(), store.get().status]).toMatchObject([{ status: "uploaded" }, "Ошибка файла: blocked"]);
  });
});

type Runtime = ReturnType<typeof fileRuntime>;

test.each([
  ["save", ({ files }: Runtime) => files.fileDownloadActions.beginDownload("f1"), ({ saved }: Runtime) => saved.length],
  [
    "view",
    async ({ files }: Runtime) => {
      await files.fileViewerCacheFeature.tryOpenFileViewerFromCache("f1", {});
      files.setPendingFileViewer({ ...PHOTO, fileId: "f1", caption: null, chatKey: null, msgIdx: null });
      files.fileGet.enqueue("f1");
    },
    ({ store }: Runtime) => Number(store.get().modal?.kind === "file_viewer"),
  ],
])("a wish to %s a file whose background download has just ended is served at once", async (_, wish, served) => {
  serveBytes();
  const app = fileRuntime(CHAT);
  const { open } = caches;
  let endRead = () => {};
  const reading = new Promise<void>((resolve) => (endRead = resolve));
  // The cache opens only after `endRead`, so the background download can end while the wish is
  // still reading. That is the moment in which a wish could be lost or the file requested twice.
  caches.open = (name) => reading.then(() => open(name));
  // Awaiting the wish here would block the test, because it waits for a cache that is opened only
  // further down.
  const wished = wish(app);
  app.receive("file_url", PHOTO);
  await settle();
  endRead();
  await wished;
  // The wish is served once, from the copy that has just arrived, without any request to the
  // server.
  expect([served(app), app.requested().length]).toEqual([1, 0]);
});

test("a file whose last message is deleted during the download does not come back", async () => {
  let finish = () => {};
  stubFetch(() => new Promise((resolve) => (finish = () => resolve(new Response(BYTES)))));
  const { store, receive, cache, reportIncident } = await saving();
  receive("file_url", ADDRESS);
  await settle();
  // Emptying the list is what the deletion does to the file's record. The bytes that come
  // afterwards must bring back neither the record nor a cached copy, and they are no incident.
  store.set({ fileTransfers: [] });
  finish();
  await settle();
  expect([store.get().fileTransfers, cache.size, reportIncident.mock.calls]).toEqual([[], 0, []]);
});

test("a photo that arrives below the 200 newest records is still known, so that its memory can be freed", async () => {
  serveBytes();
  const { store, receive, record } = fileRuntime(CHAT);
  receive("file_url", PHOTO);
  // The 200 newer records go in front, which moves the photo to place 201, just past the newest
  // 200.
  const newer = Array.from({ length: 200 }, (_, at) => fileTransfer({ ...PHOTO, id: `n${at}`, status: "complete" }));
  store.set({ fileTransfers: [...newer, ...store.get().fileTransfers] });
  await settle();
  expect(record()).toMatchObject({ status: "complete", peer: PEER_ID, url: expect.any(String) });
});

test("a request that is never answered fails in sight of the user who made it", async () => {
  const line = incoming(1, { attachment: FILE_OF_LINE });
  const { files, store, record } = fileRuntime({ conversations: { [PEER_KEY]: [line] } });
  files.fileGet.enqueue("f2", { silent: true });
  files.fileGet.enqueue("f1");
  await settle(LONG_MS);
  // The user's request ends in an error that can be seen, while the silent one for f2 leaves no
  // trace.
  expect([record()?.status, record("f2"), store.get().status]).toEqual([
    "error",
    undefined,
    "Ошибка файла: download_failed",
  ]);
});

test("a new address that is lost with the connection is asked for again", async () => {
  stubFetch(({ url }) => (url.endsWith("/files/1") ? emptyResponse(401) : new Response(BYTES)));
  const { store, receive, saved, requested } = await saving();
  receive("file_url", ADDRESS);
  await settle();
  store.set(OUTAGE);
  await settle(LONG_MS);
  store.set(ONLINE);
  await settle();
  receive("file_url", { ...ADDRESS, url: "/files/2" });
  await settle();
  // The three requests are the first one, one for a new address after the 401, and one after the
  // reconnect, since the answer to the second was lost. The file is saved only once.
  expect([saved.length, requested().length]).toEqual([1, 3]);
});

test("HTTP goes off once the server has sent over the socket what it could not send over HTTP", async () => {
  stubFetch(() => emptyResponse(404));
  const { files, receive, sent } = await saving();
  receive("file_url", ADDRESS);
  await settle(1000);
  files.fileGet.enqueue("f2");
  // A 404 alone does not switch HTTP off, so the next file is still asked for with that transport.
  // Only a file that then does come through the socket proves that HTTP is at fault.
  expect(sent.at(-1)).toEqual({ type: "file_get", file_id: "f2", transport: "http" });
  receive("file_download_begin", REPORT);
  files.fileGet.enqueue("f3");
  expect(sent.at(-1)).toEqual({ type: "file_get", file_id: "f3" });
});

test.each([
  ["as the socket tells", OUTAGE],
  ["as only the browser tells", ONLINE],
] as const)("a minute without a network, %s, delays a download, and HTTP stays on", async (_, change) => {
  // In the second row the socket seems to be online, and only `navigator.onLine` says otherwise.
  // In the first row it is the other way round.
  const onLine = vi.spyOn(navigator, "onLine", "get").mockReturnValue(change === OUTAGE);
  let isDown = true;
  stubFetch(() => {
    if (isDown) throw new TypeError("Failed to fetch");
    return new Response(BYTES);
  });
  const { store, files, receive, saved, sent } = await saving();
  receive("file_url", ADDRESS);
  // The first fetch has to fail before the app learns of the outage, so that the failure must be
  // judged in hindsight.
  await settle(10);
  store.set(change);
  await settle(LONG_MS);
  expect(saved).toHaveLength(0);

  isDown = false;
  onLine.mockReturnValue(true);
  store.set(ONLINE);
  // Each row waits for a different signal, the store's state or the browser's event, so both are
  // given.
  window.dispatchEvent(new Event("online"));
  await settle();
  expect(saved).toHaveLength(1);
  files.fileGet.enqueue("f2");
  // The failed fetches were the network's fault, so they do not count against HTTP.
  expect(sent.at(-1)).toEqual({ type: "file_get", file_id: "f2", transport: "http" });
});

describe("streams", () => {
  function streaming() {
    const { controller } = fakeServiceWorker({});
    // Nine MiB is above the 8 MiB limit, so a save of this file goes through a stream and not
    // through memory.
    const app = fileRuntime({ fileTransfers: [fileTransfer({ ...REPORT, size: 9 * MIB })] });
    const posted = () => controller.postMessage.mock.calls.map(([{ type }]) => type);
    const tell = (name: PwaEventName, url: string, detail: object = {}) =>
      dispatchPwaEvent(name, { streamId: new URL(url, location.href).searchParams.get("sid"), ...detail });
    // The worker's events name a stream by the id in the `sid` part of its address. The address is
    // relative, so it needs a base before it can be parsed.
    return { ...app, controller, posted, tell };
  }

  function viewing() {
    const app = streaming();
    const url = app.files.fileDownloadActions.beginViewerStream("f1", {}) ?? "";
    return { ...app, url, open: () => app.tell("tolvira:pwa-stream-ready", url) };
  }

  /** The worker has received the whole file, or hangs in the middle of it. */
  async function savingLarge(serve = serveBytes) {
    serve();
    // The stand-in for a browser opens no frames, and complains of each.
    vi.spyOn(console, "error").mockImplementation(() => {});
    const app = streaming();
    await app.files.fileDownloadActions.beginDownload("f1");
    // `startSave` opens a stream's address in a hidden frame, and its source is how the test
    // learns the address.
    const url = document.querySelector("iframe")?.src ?? "";
    // The order matters here: the opened stream makes the page ask for the file, and the address
    // frame that follows answers this request.
    app.tell("tolvira:pwa-stream-ready", url);
    app.receive("file_url", ADDRESS);
    await settle();
    return { ...app, end: (outcome: StreamOutcome) => app.tell("tolvira:pwa-stream-closed", url, { outcome }) };
  }

  test("a viewer's stream is requested once it is opened", async () => {
    const { files, url, open, requested } = viewing();
    // The address has not been opened yet, so a second call gets the same one and registers no
    // second stream.
    expect(files.fileDownloadActions.beginViewerStream("f1", {})).toBe(url);
    expect(requested()).toEqual([]);
    open();
    expect(requested()).toEqual(["f1"]);
  });

  test("a save is complete once the worker says so, and leaves no bytes behind", async () => {
    const { store, posted, record, cache, sent, end, receive } = await savingLarge();
    // Another tab has asked for the file too.
    receive("file_url", ADDRESS);
    await settle();
    expect(posted()).toEqual(["PWA_STREAM_CHUNK", "PWA_STREAM_END"]);
    // All bytes have gone to the worker, but the browser may not have taken them, so the file is
    // neither complete nor confirmed yet.
    expect([record()?.status, sent.length]).toEqual(["downloading", 1]);
    end("read");
    // The bytes went past the page, so there is no address in memory and no cached copy to offer
    // again.
    expect([record()?.status, record()?.url, cache.size]).toEqual(["complete", undefined, 0]);
    expect([store.get().status, sent.at(-1)?.type]).toEqual(["Скачивание завершено: report.pdf", "file_downloaded"]);
  });

  test.each([
    ["called off in the browser", "cancelled", "offering", "Отменено"],
    ["lost with the worker", "lost", "error", "Ошибка файла: stream_failed"],
  ] as const)("a save that is %s stops the download", async (_, outcome, after, status) => {
    let answer = () => {};
    const { store, record, end, posted, reportIncident } = await savingLarge(() =>
      stubFetch(() => new Promise((resolve) => (answer = () => resolve(new Response(BYTES))))),
    );
    // The user has closed the browser's question where to save the file.
    window.dispatchEvent(new Event("focus"));
    end(outcome);
    answer();
    await settle(LONG_MS);
    expect([record()?.status, store.get().status]).toEqual([after, status]);
    // The late answer brings bytes for a stream that has ended. They must not be sent on, and
    // neither ending is reported as an incident.
    expect([posted().includes("PWA_STREAM_CHUNK"), reportIncident.mock.calls]).toEqual([false, []]);
  });

  // A stream that is cancelled at once was taken over by a download manager, so the file is saved
  // by way of the page. One that is cancelled a second later was called off by the user, and even
  // another address must not revive it.
  test.each([
    ["at once, as download managers do, goes through the page", 0, "Файл готов: report.pdf", 1],
    ["later is not repeated", 1000, "Отменено", 0],
  ])("a save that is called off %s", async (_, afterMs, status, copies) => {
    const { store, receive, saved, end } = await savingLarge();
    await settle(afterMs);
    end("cancelled");
    receive("file_url", ADDRESS);
    await settle();
    expect([store.get().status, saved.length]).toEqual([status, copies]);
  });

  test("a save fails if its worker ends after a new release, before the browser has taken all of the file", async () => {
    const { controller, record } = await savingLarge();
    controller.state = "redundant";
    await settle(10_000);
    // A progress of 100 says only that the page has sent everything. The worker ended without
    // reporting that the file was read, so the save counts as failed.
    expect(record()).toMatchObject({ status: "error", progress: 100 });
  });

  test("a save through the socket that is called off is not complete when the server has sent the rest", async () => {
    const { receive, record, end } = await savingLarge(() => stubFetch(() => emptyResponse(404)));
    receive("file_download_begin", REPORT);
    receive("file_chunk", { data: btoa("01234") });
    expect(record()?.status).toBe("downloading");
    end("cancelled");
    receive("file_chunk", { data: btoa("56789") });
    receive("file_download_complete");
    // The frames that follow the cancellation would complete the file, but the record must stay on
    // offer.
    expect(record()?.status).toBe("offering");
  });

  test("a worker whose stream waits for bytes is kept awake", async () => {
    const { posted } = await savingLarge(neverAnswer);
    await settle(20_000);
    // The fetch brings no bytes, so both messages serve only to keep the worker from being
    // stopped.
    expect(posted()).toEqual(["PWA_STREAM_CHUNK", "PWA_STREAM_CHUNK"]);
  });

  test.each([
    ["offline", ({ store }: ReturnType<typeof viewing>) => store.set(OUTAGE)],
    ["beside a running download", ({ receive }: ReturnType<typeof viewing>) => receive("file_url", PHOTO)],
    ["and never answered", () => {}],
  ])("a stream opened %s is ended with an error", async (_, prepare) => {
    // The fetch must stay open, so that in the second row the download is still running when the
    // stream is opened.
    neverAnswer();
    const app = viewing();
    prepare(app);
    app.open();
    await settle(LONG_MS);
    // Chunk messages are left out, because a waiting stream also sends them to keep its worker
    // awake. What counts is exactly one error and no regular end.
    expect(app.posted().filter((type) => type !== "PWA_STREAM_CHUNK")).toEqual(["PWA_STREAM_ERROR"]);
  });
});
