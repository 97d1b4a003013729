/*
 * Builds the real file runtime on a signed-in store and replaces its surroundings with recorders.
 * Frames go in through `receive`, what the runtime sends collects in `sent`, and downloads collect
 * in `saved`. Time stands still until the test advances it, for which `settle` is meant.
 */
import { vi } from "vitest";
import type { AppState } from "../core/model/app-state";
import type { OutgoingFrame } from "../core/model/frames/gateway-message";
import { type DeviceCaps, detectDeviceCaps } from "../core/platform/device/device-caps";
import { blobOfObjectUrl } from "../core/platform/object-urls";
import { createFileRuntime } from "../files/file-runtime";
import { findTransfer } from "../files/transfers/known-file";
import { signedInStore } from "./app-store";
import { stubResponseCache } from "./fakes/fake-response-cache";

/** The whole file runtime of a signed-in tab, with fake timers, an empty cache and a socket that only records. */
export function fileRuntime(state: Partial<AppState> = {}, caps: Partial<DeviceCaps> = {}) {
  // Only the listed functions are faked; others, such as `queueMicrotask`, stay real.
  vi.useFakeTimers({
    toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date", "requestAnimationFrame"],
  });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const cache = stubResponseCache();
  const store = signedInStore(state);
  const chatHost = document.body.appendChild(document.createElement("div"));
  const sent: OutgoingFrame[] = [];
  const reportIncident = vi.fn(() => true);
  const saved: { name: string; blob: Blob | null }[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    // The blob is looked up at the click, so revoking the address afterwards does not change the
    // record.
    saved.push({ name: this.download, blob: blobOfObjectUrl(this.href) });
  });
  const files = createFileRuntime({
    store,
    chatHost,
    reportIncident,
    // `push` returns the new length, so a recorded frame answers true. While the store is not
    // connected, nothing is recorded and the answer is false.
    send: (frame) => store.get().conn === "connected" && sent.push(frame) > 0,
    deviceCaps: { ...detectDeviceCaps(), constrained: false, ...caps },
    getBufferedAmount: () => 0,
    keepWhileHidden: () => {},
    catchUp: async () => true,
    showToast: vi.fn(),
    scheduleSaveFileTransfers: vi.fn(),
    flushSaveFileTransfers: vi.fn(),
    markChatAutoScroll: vi.fn(),
  });

  return {
    files,
    store,
    chatHost,
    cache,
    sent,
    saved,
    reportIncident,
    // `fields` come last, so a test can address another file than `f1`.
    receive: (type: string, fields: object = {}) => files.handleFileMessage({ type, file_id: "f1", ...fields }),
    record: (fileId = "f1") => findTransfer(store.get(), fileId),
    // Other frames become an empty array, which `flatMap` drops.
    requested: () => sent.flatMap((frame) => (frame.type === "file_get" ? frame.file_id : [])),
  };
}

/** Lets `ms` pass in steps, so that the response bodies and cache reads on the way are finished too. */
export async function settle(ms = 200): Promise<void> {
  const steps = 40;
  // With the default, 40 steps of 5 ms. Timers that are set by promise work between two steps
  // still fall due within the later ones.
  for (let step = 0; step < steps; step++) await vi.advanceTimersByTimeAsync(ms / steps);
}
