import type { AppState } from "../../../core/model/app-state";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { Store } from "../../../core/store";
import { type RetryPolicy, retryDelayMs } from "../retry-policy";
import type { FileRequest } from "./prefetch-gate";
import type { TraceRequest } from "./request-trace";

interface NotFoundRetriesOptions {
  store: Store;
  policy: RetryPolicy;
  isUploadActive: (fileId: string) => boolean;
  enqueue: (fileId: string, request: FileRequest) => void;
  trace: TraceRequest;
}

interface Retry extends FileRequest {
  attempts: number;
  timer: ReturnType<typeof setTimeout>;
}

function isAtHand(state: AppState, fileId: string, silent: boolean): boolean {
  return (silent && fileId in state.fileThumbs) || state.fileTransfers.some(({ id, url }) => id === fileId && url);
}

/** Asks again, at growing intervals, for files that the server does not have yet. */
export function createNotFoundRetries({ store, policy, isUploadActive, enqueue, trace }: NotFoundRetriesOptions) {
  const retries = new Map<string, Retry>();

  /** Stops the timer but keeps the count: a request is leaving, and its answer may be "not found" again. */
  function pause(fileId: string): void {
    clearTimeout(retries.get(fileId)?.timer);
  }

  function clear(fileId: string): void {
    pause(fileId);
    retries.delete(fileId);
  }

  /** Answers false when the file has been asked for often enough. */
  function schedule(fileId: string, request: Partial<FileRequest> = {}): boolean {
    const earlier = retries.get(fileId);
    const silent = request.silent ?? earlier?.silent ?? false;
    const priority = request.priority ?? earlier?.priority ?? (silent ? "prefetch" : "high");
    const attempts = earlier?.attempts ?? 0;
    clear(fileId);
    if (attempts > policy.maxRetries) return false;

    const delayMs = retryDelayMs(attempts, policy);
    const retry: Retry = { silent, priority, attempts, timer: setTimeout(() => run(fileId, retry), delayMs) };
    retries.set(fileId, retry);
    trace("file.get.notfound.retry", { fileId, attempts, delayMs, silent, priority });
    return true;
  }

  function run(fileId: string, retry: Retry): void {
    const state = store.get();
    if (!isSignedInAndConnected(state) || isAtHand(state, fileId, retry.silent)) {
      clear(fileId);
      return;
    }
    retry.attempts++;
    if (isUploadActive(fileId)) {
      trace("file.get.notfound.retry_deferred", { fileId, attempts: retry.attempts });
      schedule(fileId);
    } else {
      enqueue(fileId, retry);
    }
  }

  function reset(): void {
    for (const fileId of retries.keys()) clear(fileId);
  }

  return { schedule, pause, clear, reset, count: () => retries.size };
}
