// @vitest-environment node
import { beforeEach, describe, expect, test, vi } from "vitest";
import { endStream, feedStream, handleStreamFetch } from "./file-streams";

// Runs before the imports are evaluated, so a module that reads `self` while it loads already
// finds the global object in Node.
vi.hoisted(() => Object.assign(globalThis, { self: globalThis }));
const toPage = vi.fn();
// Each test starts with one open window, and every message posted to it lands in `toPage`. The
// worker's map of streams is not emptied between tests. Reusing the id "a" still works, because
// opening a stream first fails an earlier one of the same id.
beforeEach(() => {
  toPage.mockClear();
  vi.stubGlobal("clients", { matchAll: async () => [{ postMessage: toPage }] });
});

const bytes = (text: string) => new TextEncoder().encode(text);

/**
 * The file id goes into the path as it stands, so a test can pass a malformed escape, while
 * URLSearchParams escapes the query.
 */
function open(query: Record<string, string>, { id = "f1", headers = {} } = {}) {
  const url = `https://app.test/__tolvira_stream__/files/${id}?${new URLSearchParams(query)}`;
  return handleStreamFetch({ request: new Request(url, { headers }) });
}

test("a stream carries exactly the bytes that it was fed", async () => {
  const response = await open({ sid: "a" });
  // This chunk is a view of three bytes at offset 2 of a longer buffer. Taking the whole buffer
  // instead of the view's range would deliver "--one--".
  await feedStream("a", bytes("--one--").subarray(2, 5));
  await feedStream("other", bytes("lost"));
  // A bare ArrayBuffer is accepted as well as a view.
  await feedStream("a", bytes("two").buffer);
  await endStream("a");
  expect(await response.text()).toBe("onetwo");
});

// The blank `sid` counts as missing. "%E0" makes decodeURIComponent throw, which readFileId turns
// into an empty id. A request with a Range header is refused before any stream is opened, even
// though its ids are good.
test.each([
  [400, "missing_sid", { sid: " " }, {}],
  [400, "bad_request", { sid: "a" }, { id: "%E0" }],
  [416, "range_not_supported", { sid: "a" }, { headers: { Range: "bytes=0-" } }],
])("an unusable request is answered %i %s", async (status, text, query, request) => {
  const response = await open(query, request);
  expect([response.status, await response.text()]).toEqual([status, text]);
});

// The query is decoded once, so the name `a%20b.txt` holds a real percent sign: it becomes "_" in
// the plain name and %25 in the encoded one. The long name is cut to 180 characters, 176 and the
// extension's 4, so the file keeps its type.
test.each([
  [{ name: 'a\n"b"\\.txt' }, "Content-Disposition", 'attachment; filename="ab.txt"'],
  [{ name: '""', mime: "text/html" }, "Content-Disposition", 'attachment; filename="file"'],
  [{ name: `${"x".repeat(300)}.txt` }, "Content-Disposition", `attachment; filename="${"x".repeat(176)}.txt"`],
  [{ name: "a%20b.txt" }, "Content-Disposition", `attachment; filename="a_20b.txt"; filename*=UTF-8''a%2520b.txt`],
  [{ name: "я(1)" }, "Content-Disposition", `attachment; filename="_(1)"; filename*=UTF-8''%D1%8F%281%29`],
  [{ mime: "текст\n/html" }, "Content-Type", "application/octet-stream"],
  [{ size: "10.6" }, "Content-Length", "11"],
  [{ size: "0" }, "Content-Length", null],
  [{}, "X-Content-Type-Options", "nosniff"],
])("the query %j gives a safe %s", async (query, header, value) => {
  expect((await open({ sid: "a", ...query })).headers.get(header)).toBe(value);
});

test("a new stream fails the forgotten ones and spares a long download", async () => {
  // Only the clock is faked, so promises and streams go on running by themselves.
  vi.useFakeTimers({ toFake: ["Date"] });
  const forgotten = await open({ sid: "forgotten" });
  const long = await open({ sid: "long" });
  vi.advanceTimersByTime(100_000);
  await feedStream("long", bytes("still here"));
  vi.advanceTimersByTime(100_000);
  // Stale streams are looked for only when another one opens. By now "forgotten" has been idle for
  // 200 seconds, over the limit of two minutes, but "long" only for 100, since feeding it renewed
  // its time.
  await open({ sid: "new" });
  await endStream("long");
  await expect(forgotten.text()).rejects.toThrow("stream_error");
  expect(await long.text()).toBe("still here");
});

describe("the page hears", () => {
  // Messages without an outcome, such as the one that announces a ready stream, are dropped here.
  const outcomes = () => toPage.mock.calls.flatMap(([{ outcome }]) => outcome ?? []);

  test("that a stream has been read only when its reader has taken the last byte", async () => {
    const { body } = await open({ sid: "a" });
    await feedStream("a", bytes("one"));
    await feedStream("a", bytes("two"));
    await endStream("a");
    // The queue has room for one chunk by default, so two waiting chunks leave a desired size of
    // -1. The first read raises it to 0, which is still not enough to close. The second raises it
    // to 1, and the pull that follows closes the stream.
    const reader = body?.getReader();
    await reader?.read();
    expect(outcomes()).toEqual([]);
    await reader?.read();
    await reader?.closed;
    expect(outcomes()).toEqual(["read"]);
  });

  test("that the reader has called a stream off, even with the whole file in it", async () => {
    const { body } = await open({ sid: "a" });
    await feedStream("a", bytes("one"));
    // One unread chunk leaves no room, so the stream is not closed yet and cancelling it still
    // reaches the worker's `cancel` callback.
    await endStream("a");
    await body?.cancel();
    expect(outcomes()).toEqual(["cancelled"]);
  });

  test("that a stream was lost with the worker that had opened it", async () => {
    // Even an empty chunk gets an answer, because the stream is looked up before the bytes are.
    // The page thus learns of the loss while it is still waiting for its file.
    await feedStream("unknown", bytes(""));
    await endStream("unknown");
    expect(outcomes()).toEqual(["lost", "lost"]);
  });
});
