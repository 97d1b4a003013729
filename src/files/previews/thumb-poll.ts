/*
 * Repeats file requests, with growing and slightly random pauses, until a thumbnail is in the
 * store or the limit on attempts or time is reached. scheduleThumbPollRetry sets a timer, the
 * timer asks, and the next call after an empty answer continues the same count through the shared
 * polls map.
 */
import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import type { DeviceCaps } from "../../core/platform/device/device-caps";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { Store } from "../../core/store";
import type { FileLimits } from "../file-limits";
import type { FileGetQueue } from "../transfers/requests/file-get-queue";

const MIN_JITTER_RATIO = 0.12;
const MAX_JITTER_RATIO = 0.3;

export interface ThumbPollOptions {
  store: Store;
  deviceCaps: DeviceCaps;
  limits: FileLimits;
  enqueueFileGet: FileGetQueue["enqueue"];
}

interface Poll {
  attempts: number;
  startedAt: number;
  timer?: ReturnType<typeof setTimeout>;
}

/** Asks again for a video's thumbnail that the server is still making. Each empty answer plans the next attempt. */
export function createThumbPoll({ store, deviceCaps, limits, enqueueFileGet }: ThumbPollOptions) {
  const { firstDelayMs, maxDelayMs, maxAttempts, windowMs } = limits.thumbPoll;
  const polls = new Map<string, Poll>();

  const isNeeded = (fileId: string) => store.get().authed && !store.get().fileThumbs[fileId];

  function clearThumbPollRetry(fileId: string): void {
    // Forgets the count as well, so a later poll starts from zero.
    clearTimeout(polls.get(fileId)?.timer);
    polls.delete(fileId);
  }

  function ask(fileId: string, { attempts, startedAt }: Poll): void {
    polls.delete(fileId);
    if (!isNeeded(fileId)) return;
    // Stored without a timer, because a timer left here would make scheduleThumbPollRetry ignore
    // the next answer.
    polls.set(fileId, { attempts: attempts + 1, startedAt });
    enqueueFileGet(fileId, { priority: deviceCaps.prefetchAllowed ? "prefetch" : "high", silent: true });
  }

  function delayMs(attempts: number): number {
    const stepMs = Math.min(maxDelayMs, firstDelayMs * 2 ** attempts);
    // The jitter is added after the cap, so a wait can exceed maxDelayMs by up to 30%. A step of
    // 1000 ms becomes 1120 to 1300 ms.
    return stepMs + Math.round(stepMs * (MIN_JITTER_RATIO + Math.random() * (MAX_JITTER_RATIO - MIN_JITTER_RATIO)));
  }

  function scheduleThumbPollRetry(fileId: string): void {
    const poll = polls.get(fileId) ?? { attempts: 0, startedAt: Date.now() };
    // A second answer during a wait changes nothing, so each file has at most one timer.
    if (isPageHidden() || poll.timer || !isNeeded(fileId)) return;
    const { attempts } = poll;
    const elapsedMs = Math.max(0, Date.now() - poll.startedAt);
    if (attempts >= maxAttempts || elapsedMs > windowMs) {
      const reason = attempts >= maxAttempts ? "max_attempts" : "window_exceeded";
      pushDebugEvent("file.thumb.poll.stop", { fileId, attempts, elapsed_ms: elapsedMs, reason });
      polls.delete(fileId);
      return;
    }
    polls.set(fileId, { ...poll, timer: setTimeout(() => ask(fileId, poll), delayMs(attempts)) });
  }

  return { scheduleThumbPollRetry, clearThumbPollRetry };
}
