/*
 * Drives the request queue under a fake clock, with a store, real wishes and a list that collects
 * the sent frames. Two requests may be in flight at once, and one of them may be a preview. The
 * tests enqueue files, move time or the connection, and compare the order of the file ids that
 * were asked for. The last ones cover the waiters for a fresh download address, which the queue
 * passes on.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import type { OutgoingFrame } from "../../../core/model/frames/gateway-message";
import { detectDeviceCaps } from "../../../core/platform/device/device-caps";
import { MINUTE_MS } from "../../../core/units";
import { ONLINE, OUTAGE, signedInStore } from "../../../testing/app-store";
import { createFileWishes } from "../file-wishes";
import { authorizeFileUrl } from "../http/file-urls";
import { createFileGetQueue } from "./file-get-queue";

const PREVIEW = { priority: "prefetch", silent: true } as const;
const TIMEOUT_MS = 25_000;

beforeEach(() => void vi.useFakeTimers());

function setUp(state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  const wishes = createFileWishes(store);
  const sent: OutgoingFrame[] = [];
  // The queue reads these through callbacks at each use, so a test can change them after the queue
  // has been made.
  const world = { httpDisabled: false, uploading: false, served: "" };
  // Finishing the file here frees its slot, as the queue does not do so itself on a timeout. The
  // queue is declared below, which is fine because the callback runs later.
  const onUnanswered = vi.fn((fileId: string) => queue.finish(fileId));
  const queue = createFileGetQueue({
    store,
    wishes,
    // The new length of the list is at least 1, so each send counts as successful.
    send: (frame) => sent.push(frame) > 0,
    deviceCaps: {
      ...detectDeviceCaps(),
      prefetchAllowed: true,
      fileGetMax: 2,
      fileGetPrefetch: 1,
      fileGetTimeoutMs: TIMEOUT_MS,
    },
    isFileHttpDisabled: () => world.httpDisabled,
    isUploadActive: () => world.uploading,
    serveWish: (fileId) => world.served === fileId,
    onUnanswered,
    allowFullAutoDownload: () => true,
    resolveFileMeta: () => ({ name: "known.txt", size: 7, mime: null }),
  });
  // Joins the ids in the order of sending: "ac" means that "a" was asked for first, then "c".
  const asked = () => sent.map((frame) => ("file_id" in frame ? frame.file_id : "")).join("");
  return { store, wishes, sent, world, queue, asked, onUnanswered };
}

// "a" takes the single preview slot and "c" the other one, so "b" and "d" wait; the second "c" is
// ignored as already in flight. When "a" ends, "d" goes before "b", although "b" has waited
// longer.
test("requests wait for a slot, the user's own first, and previews get only their share", () => {
  const { queue, asked, onUnanswered } = setUp();
  for (const id of "ab") queue.enqueue(id, PREVIEW);
  for (const id of "cdc") queue.enqueue(id);
  expect(asked()).toBe("ac");
  queue.finish("a");
  expect(asked()).toBe("acd");

  // One millisecond before the timeout both requests are renewed, so they last another full 25
  // seconds. Then "c" runs out, its slot goes to "b", and "d" runs out as well.
  vi.advanceTimersByTime(TIMEOUT_MS - 1);
  queue.touch("c");
  queue.touch("d");
  vi.advanceTimersByTime(TIMEOUT_MS - 1);
  expect(asked()).toBe("acd");
  vi.advanceTimersByTime(1);
  expect(asked()).toBe("acdb");
  expect(onUnanswered.mock.calls).toEqual([["c"], ["d"]]);
});

// The silent preview "a" is turned away when it is enqueued. Had it been waiting, it would have
// left before "b", since previews go in order of arrival, one at a time.
test("previews are left to the visible tab that owns the connection, and nothing leaves offline", () => {
  const { queue, store, asked } = setUp({ netLeader: false, conn: "disconnected" });
  queue.enqueue("a", PREVIEW);
  queue.enqueue("b", { priority: "prefetch" });
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  store.set(ONLINE);
  expect(asked()).toBe("");
  // The queue watches the sign-in, not the visibility. The session has to end and begin again
  // before the waiting preview gets another try.
  store.set(OUTAGE);
  visibility.mockReturnValue("visible");
  store.set(ONLINE);
  expect(asked()).toBe("b");
});

// "a" is the user's own, so it follows the switch and names no transport. "b" is not asked for by
// the user, and a whole file must not go through the socket for it. The strict comparison also
// rules out a "transport" key that is undefined.
test("with HTTP switched off only silent requests still ask for it", () => {
  const { queue, world, sent } = setUp();
  world.httpDisabled = true;
  queue.enqueue("a");
  queue.enqueue("b", PREVIEW);
  expect(sent).toStrictEqual([
    { type: "file_get", file_id: "a" },
    { type: "file_get", file_id: "b", transport: "http" },
  ]);
});

// The click on "a" sends nothing new, as its request is in flight; it just marks the wish as the
// user's. "b" is still waiting as a preview, so the click queues it again with high priority, and
// it gets the second slot.
test("a click takes over a silent request, and moves a waiting one to the front", () => {
  const { queue, wishes, asked } = setUp();
  for (const id of "ab") queue.enqueue(id, PREVIEW);
  expect([asked(), wishes.isAsked("a")]).toEqual(["a", false]);
  for (const id of "ab") queue.enqueue(id);
  expect([asked(), wishes.isAsked("a"), wishes.isAsked("b")]).toEqual(["ab", true, true]);
});

test("requests that were lost with the connection leave again after the sign-in", () => {
  const { queue, store, asked, onUnanswered } = setUp();
  queue.enqueue("a");
  queue.enqueue("b", PREVIEW);
  // Signing out stops the timers and puts both requests back in the queue. That is why twice the
  // timeout may pass without a call of onUnanswered.
  store.set({ conn: "disconnected", authed: false });
  vi.advanceTimersByTime(2 * TIMEOUT_MS);
  // A connection without the sign-in is not enough: the queue sends nothing until "authed" is
  // true.
  store.set({ conn: "connected" });
  expect([asked(), onUnanswered.mock.calls]).toEqual(["ab", []]);
  store.set({ authed: true });
  expect(asked()).toBe("abab");
});

// The number of requests includes the first one, so 8 means seven repeats before askLater answers
// false. The last column is an upper bound for the whole time, not the exact duration.
test.each([
  ["the client", PREVIEW, 8, 3 * MINUTE_MS],
  ["the user", {}, 32, 15 * MINUTE_MS],
])("a file that the server never finds is asked for ever more rarely, by %s", (_, options, requests, limitMs) => {
  const { queue, sent } = setUp();
  const startedAt = Date.now();
  queue.enqueue("a", options);
  // askLater first drops the timeout of the request in flight, so the next timer to fire is the
  // one that asks again.
  while (queue.askLater("a")) vi.advanceTimersToNextTimer();
  expect(sent).toHaveLength(requests);
  expect(Date.now() - startedAt).toBeLessThan(limitMs);
});

// While the upload runs, each attempt is put off and no frame leaves. When the timers fire later,
// "b" is already served and needs no request, so "a" alone is sent.
test("a file still being uploaded is asked for afterwards, and one that has arrived is not", () => {
  const { queue, store, world, asked } = setUp();
  world.uploading = true;
  for (const id of "ab") queue.enqueue(id);
  vi.advanceTimersByTime(2000);
  expect([asked(), store.get().status]).toEqual(["", "Файл ещё загружается на сервер"]);
  Object.assign(world, { uploading: false, served: "b" });
  vi.advanceTimersByTime(10_000);
  expect(asked()).toBe("a");
});

// The first answer settles both waiters, so the second finds none and gives false. Name and size
// come from the known file, as the frame has neither, and the checksum "AB" is expected in lower
// case.
test("two wishes for a fresh address share one request and its token", async () => {
  const { queue, asked } = setUp();
  const frame = { type: "file_url", file_id: "a", url: "https://h/a", auth_token: "new", sha256: "AB" };
  const wishes = Promise.all([queue.requestFreshHttpDownloadUrl("a"), queue.requestFreshHttpDownloadUrl("a")]);
  expect([queue.tryResolveHttpWaiterFromFileUrl(frame), queue.tryResolveHttpWaiterFromFileUrl(frame)]).toEqual([
    true,
    false,
  ]);
  const info = { url: "https://h/a", name: "known.txt", size: 7, sha256: "ab", thumb_url: null };
  expect(await wishes).toMatchObject([info, info]);
  expect([asked(), authorizeFileUrl(info.url).headers]).toEqual(["a", { Authorization: "Bearer new" }]);
});

// Each case names the expected error and the event that causes it. The event has to come before
// the wait for the promise, because the fake clock does not move by itself.
test.each<[string, (queue: ReturnType<typeof setUp>["queue"]) => unknown]>([
  ["file_url_refresh_timeout", () => vi.advanceTimersByTime(12_000)],
  ["missing_url", (queue) => queue.tryResolveHttpWaiterFromFileUrl({ type: "file_url", file_id: "a" })],
  ["reset", (queue) => queue.reset()],
])("a wish for a fresh address can fail as %s", async (reason, happen) => {
  const { queue } = setUp();
  const wish = queue.requestFreshHttpDownloadUrl("a");
  happen(queue);
  await expect(wish).rejects.toThrow(reason);
});
