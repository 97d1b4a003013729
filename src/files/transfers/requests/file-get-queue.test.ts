import { beforeEach, expect, test, vi } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import type { OutgoingFrame } from "../../../core/model/frames/gateway-message";
import { detectDeviceCaps } from "../../../core/platform/device/device-caps";
import { signedInStore } from "../../../testing/app-store";
import { fileTransfer } from "../../../testing/file-transfers";
import { authorizeFileUrl } from "../http/file-urls";
import { createFileGetQueue } from "./file-get-queue";

const PREVIEW = { priority: "prefetch", silent: true } as const;
const TIMEOUT_MS = 25_000;

beforeEach(() => void vi.useFakeTimers());

function setUp(state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  const sent: OutgoingFrame[] = [];
  const world = { httpDisabled: false, uploading: false, downloading: false };
  const promoteDownload = vi.fn();
  const queue = createFileGetQueue({
    store,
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
    isDownloadActive: () => world.downloading,
    promoteDownload,
    resolveFileMeta: () => ({ name: "known.txt", size: 7, mime: null }),
  });
  const asked = () => sent.map((frame) => ("file_id" in frame ? frame.file_id : "")).join("");
  return { store, sent, world, queue, asked, promoteDownload };
}

test("requests wait for a slot, the user's own first, and previews get only their share", () => {
  const { queue, asked } = setUp();
  for (const id of "ab") queue.enqueue(id, PREVIEW);
  for (const id of "cdc") queue.enqueue(id);
  expect(asked()).toBe("ac");
  queue.finish("a");
  expect(asked()).toBe("acd");

  vi.advanceTimersByTime(TIMEOUT_MS - 1);
  queue.touch("c");
  queue.touch("d");
  vi.advanceTimersByTime(TIMEOUT_MS - 1);
  expect(asked()).toBe("acd");
  vi.advanceTimersByTime(1);
  expect(asked()).toBe("acdb");
  expect([queue.isRequested("c"), queue.isSilent("b"), queue.isRequested("another tab's")]).toEqual([
    true,
    true,
    false,
  ]);
});

test("previews are left to the visible tab that owns the connection, and nothing leaves offline", () => {
  const { queue, store, asked } = setUp({ netLeader: false, conn: "disconnected" });
  queue.enqueue("a", PREVIEW);
  queue.enqueue("b", { priority: "prefetch" });
  const visibility = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  store.set({ conn: "connected" });
  queue.drain();
  expect(asked()).toBe("");
  visibility.mockReturnValue("visible");
  queue.drain();
  expect(asked()).toBe("b");
});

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

test("a click takes over a silent request, waiting, in flight or already downloading", () => {
  const { queue, world, asked, promoteDownload } = setUp();
  for (const id of "ab") queue.enqueue(id, PREVIEW);
  for (const id of "ab") queue.enqueue(id);
  expect([asked(), queue.isSilent("a"), queue.isSilent("b")]).toEqual(["ab", false, false]);

  // The silent answer brought only a thumbnail.
  queue.clearSilent("a");
  queue.finish("a");
  expect([asked(), queue.isRequested("a")]).toEqual(["aba", true]);

  queue.markSilent("c");
  world.downloading = true;
  queue.enqueue("c");
  expect(queue.isSilent("c")).toBe(false);
  expect(promoteDownload).toHaveBeenLastCalledWith("c");
});

test("a file that the server never finds is asked for seven more times, ever more rarely", () => {
  const { queue, sent } = setUp();
  const waits: number[] = [];
  queue.enqueue("a");
  while (waits.length < 20) {
    queue.finish("a");
    if (!queue.scheduleNotFoundRetry("a")) break;
    const before = Date.now();
    vi.advanceTimersToNextTimer();
    waits.push(Date.now() - before);
  }
  expect(sent).toHaveLength(8);
  expect(waits[0]).toBeLessThan(1500);
  expect(waits[6]).toBeGreaterThan(20_000);
});

test("a file still being uploaded is asked for afterwards, and one that has arrived is not", () => {
  const { queue, store, world, asked } = setUp();
  world.uploading = true;
  for (const id of "ab") queue.enqueue(id);
  vi.advanceTimersByTime(2000);
  expect([asked(), store.get().status]).toEqual(["", "Файл ещё загружается на сервер"]);
  world.uploading = false;
  store.set({ fileTransfers: [fileTransfer({ id: "b", url: "blob:b" })] });
  vi.advanceTimersByTime(10_000);
  expect(asked()).toBe("a");
});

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
