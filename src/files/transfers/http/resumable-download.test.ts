/*
 * Runs whole downloads against scripted answers and compares the error, the text and the number of
 * requests. `body` and `refusal` build the answers, and `download` plays them under fake timers,
 * so that back-off waits and silence limits pass at once. The text grows with each chunk and is
 * emptied on a reset, so it matches the file only if the receiver heard of every restart.
 */
import { expect, test, vi } from "vitest";
import { emptyResponse, stubFetch } from "../../../testing/fakes/fake-fetch";
import { retryPolicyFor } from "../retry-policy";
import { registerFileUrlToken } from "./file-urls";
import { isDataPlaneFailure, resumableDownload } from "./resumable-download";

const FILE = "0123456789";
type Answer = () => Response | Promise<Response>;

function body(text: string, { status = 200, cut = false, stalls = false, range = "" } = {}): Answer {
  return () => {
    const blocks = [new TextEncoder().encode(text)];
    const stream = new ReadableStream(
      {
        // The block goes out on one pull and the ending follows on the next. With a high-water
        // mark of 0, nothing is pulled before the reader asks; otherwise the error could discard a
        // queued block that was never read.
        pull(controller) {
          if (blocks.length > 0) controller.enqueue(blocks.pop());
          else if (cut) controller.error(new TypeError("network error"));
          else if (!stalls) controller.close();
        },
      },
      { highWaterMark: 0 },
    );
    return new Response(stream, { status, headers: { ETag: '"v1"', ...(range && { "Content-Range": range }) } });
  };
}

const cutShort = body("0123", { cut: true });
const from = (start: number) => body(FILE.slice(start), { status: 206, range: `bytes ${start}-9/10` });
/** A file that comes over ten connections, each with so many bytes before it breaks or falls silent. */
const inPieces = (length: number, end: { cut?: true; stalls?: true } = { cut: true }) =>
  [...FILE].map((byte, at) => {
    // The range promises everything up to the end, as a server would, while the body brings one
    // piece. With a length of 8000, the third answer says bytes 16000-79999/80000. Only the tenth
    // piece ends normally.
    const range = `bytes ${at * length}-${10 * length - 1}/${10 * length}`;
    return body(byte.repeat(length), { status: 206, range, ...(at < 9 && end) });
  });
const withExpiries = (answers: Answer[]) => answers.flatMap((answer) => [refusal(403), answer]);
const refusal =
  (status: number, headers = {}): Answer =>
  () =>
    emptyResponse(status, headers);
const offline: Answer = () => {
  throw new TypeError("Failed to fetch");
};

/** Plays the answers in order, repeating the last one. */
async function download(answers: Answer[], overrides: Partial<Parameters<typeof resumableDownload>[0]> = {}) {
  vi.useFakeTimers();
  const requests = stubFetch((_, index) => (answers[index] ?? answers.at(-1) ?? offline)());
  registerFileUrlToken("https://h/old", "first");
  let text = "";
  // Both outcomes are handled before the timers run. Otherwise a download that fails during the
  // run would count as an unhandled rejection.
  const outcome = resumableDownload({
    url: "https://h/old",
    expectedSize: FILE.length,
    policy: retryPolicyFor("file_download_http"),
    signal: new AbortController().signal,
    waitForConnection: async () => false,
    // Without a fallback, each delivered block renews the attempts, however small it is. That is
    // what lets the one-byte pieces below get through.
    canFallBack: () => false,
    async refreshUrl() {
      registerFileUrlToken("https://h/new", "second");
      return "https://h/new";
    },
    onReset() {
      text = "";
    },
    mustGiveWay: () => false,
    onChunk(bytes) {
      text += new TextDecoder().decode(bytes);
    },
    onProgress() {},
    ...overrides,
  }).then(
    () => null,
    (error: Error) => error,
  );
  await vi.runAllTimersAsync();
  return { error: await outcome, text, requests };
}

// The number of requests must equal the number of answers, so a needless extra request fails the
// row as well. For a range from elsewhere, 4 bytes are held when an answer starts at 6: the text
// is emptied, and the next request brings the whole file. In the last row all 10 bytes are held
// when the connection breaks, and the refused range confirms the size of 10, so nothing is fetched
// again.
test.each<[string, Answer[]]>([
  ["a cut body", [cutShort, from(4)]],
  ["a body that stalls", [body("0123", { stalls: true }), from(4)]],
  ["an answer that never begins", [cutShort, () => new Promise(() => {}), from(4)]],
  ["a body that ends early", [body("0123"), from(4)]],
  ["a lost connection and a server error", [offline, refusal(500), body(FILE)]],
  ["an empty answer in its middle", [cutShort, refusal(204), from(4)]],
  ["an ignored range", [cutShort, body(FILE)]],
  ["a range that restarts the file", [cutShort, from(0)]],
  ["a range from elsewhere", [cutShort, from(6), body(FILE)]],
  ["a range from elsewhere in the first answer", [from(6), body(FILE)]],
  ["a refused range", [cutShort, refusal(416, { "Content-Range": "bytes */10" }), body(FILE)]],
  ["a break after every byte", inPieces(1)],
  ["an address that expires after every byte", withExpiries(inPieces(1))],
  ["a refused range at the very end", [body(FILE, { cut: true }), refusal(416, { "Content-Range": "bytes */10" })]],
])("the file arrives whole after %s", async (_, answers) => {
  const { error, text, requests } = await download(answers);
  expect([error, text, requests.length]).toEqual([null, FILE, answers.length]);
});

test("an expired address is replaced, and the new one is asked for the rest", async () => {
  const { text, requests } = await download([cutShort, refusal(403), from(4)]);
  expect(text).toBe(FILE);
  expect(requests[0]?.headers).toEqual({ Authorization: "Bearer first" });
  // Four bytes had arrived, so the rest starts at byte 4. `If-Range` carries the validator of
  // those bytes: had the file changed, the server would send all of it instead of a rest that
  // doesn't fit.
  expect(requests[2]).toMatchObject({
    url: "https://h/new",
    headers: { Authorization: "Bearer second", Range: "bytes=4-", "If-Range": '"v1"' },
  });
});

// Seven requests are the first one and six retries. A 401 ends at the third, after two new
// addresses. A 416 with nothing held is final at once, whereas a range that starts at 6 is
// retried. The cut body renews its attempts with every block, so only the limit on resets stops
// it: requests 2 to 8 each start the file again, and the seventh reset is one too many.
test.each<[string, number, Answer]>([
  ["http_204", 1, refusal(204)],
  ["http_401", 3, refusal(401)],
  ["http_404", 1, refusal(404)],
  ["http_503", 7, refusal(503)],
  ["Failed to fetch", 7, offline],
  ["range_not_satisfiable", 1, refusal(416)],
  ["range_not_satisfiable", 7, from(6)],
  ["incomplete_body", 8, cutShort],
])("a server that keeps failing ends the download as %s after %i requests", async (message, count, answer) => {
  const { error, requests } = await download([answer]);
  expect([error?.message, requests.length, isDataPlaneFailure(error)]).toEqual([message, count, true]);
});

// An expected size of 0 means that the size is unknown, so a 204 counts as the whole file here.
// With a known size, the same answer fails as http_204.
test("an empty file may come as an empty answer", async () => {
  expect(await download([refusal(204)], { expectedSize: 0 })).toMatchObject({ error: null, text: "" });
});

// The sizes lie on either side of the limits, which a connection must exceed to renew the
// attempts: 8000 bytes if it breaks, 24,000 if it falls silent. At exactly 8000, the seventh break
// is final, or the third 403, which is request 5 because refusals and pieces alternate. One byte
// more, and all ten pieces arrive, in 20 requests with the refusals.
test.each<[string, Answer[], string | undefined, number]>([
  ["ends after seven breaks", inPieces(8000), "network error", 7],
  ["ends at the third expired address", withExpiries(inPieces(8000)), "http_403", 5],
  ["goes on if each connection brings more", withExpiries(inPieces(8001)), undefined, 20],
  ["ends after seven silences", inPieces(24_000, { stalls: true }), "stalled", 7],
  ["goes on if each silent connection brings more", inPieces(24_001, { stalls: true }), undefined, 10],
])("a download that the socket could take over %s", async (_, answers, message, count) => {
  const { error, requests } = await download(answers, { canFallBack: () => true });
  expect([error?.message, requests.length]).toEqual([message, count]);
});

test("a busy server is granted a minute at most", async () => {
  const { requests } = await download([refusal(429, { "Retry-After": "120" }), body(FILE)]);
  expect((requests[1]?.at ?? 0) - (requests[0]?.at ?? 0)).toBe(60_000);
});

test("the receiver's failure and a cancellation are not retried", async () => {
  // An error from `onChunk` leaves the download as it is, without a retry, and doesn't count as a
  // failure of HTTP.
  const refused = await download([body(FILE)], { onChunk: () => Promise.reject(new Error("stream_post_failed")) });
  expect([refused.error?.message, refused.requests.length]).toEqual(["stream_post_failed", 1]);
  expect(isDataPlaneFailure(refused.error)).toBe(false);

  const controller = new AbortController();
  // The abort comes during the first progress report. The body breaks on the next read, but the
  // cancellation is checked before the break, so the error is "aborted" and no second request
  // follows.
  const cancelled = await download([cutShort], { signal: controller.signal, onProgress: () => controller.abort() });
  expect([cancelled.error?.message, cancelled.requests.length]).toEqual(["aborted", 1]);
});

test("bytes that the receiver gives away still count", async () => {
  const { error, requests } = await download([body(FILE)], {
    // The transfer empties the buffer, after which its length reads as 0. A length taken after
    // this call would leave the offset at 0, and the finished file would be requested again as
    // incomplete.
    onChunk: (bytes) => void structuredClone(bytes, { transfer: [bytes.buffer] }),
  });
  expect([error, requests.length]).toEqual([null, 1]);
});
