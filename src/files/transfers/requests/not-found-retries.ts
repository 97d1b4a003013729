import { type RetryPolicy, retryDelayMs } from "../retry-policy";
import type { TraceRequest } from "./request-trace";

/** Enough to go on asking for some ten minutes, which the upload of a large file can take on a slow link. */
const PATIENT_RETRIES = 30;
/** How often the server is believed that it has a file, and asked for it before its time. */
const MAX_NOTICES = 3;

interface NotFoundRetriesOptions {
  policy: RetryPolicy;
  trace: TraceRequest;
}

interface Retry {
  attempts: number;
  notices: number;
  timer: ReturnType<typeof setTimeout>;
}

/** Asks again, at growing intervals, for files that the server does not have yet. */
export function createNotFoundRetries({ policy, trace }: NotFoundRetriesOptions) {
  const retries = new Map<string, Retry>();

  /** Stops the timer but keeps the count: a request is leaving, and its answer may be "not found" again. */
  function pause(fileId: string): void {
    clearTimeout(retries.get(fileId)?.timer);
  }

  function clear(fileId: string): void {
    pause(fileId);
    retries.delete(fileId);
  }

  /** Answers false when the file has been asked for often enough; that is later for a `patient` user. */
  function schedule(fileId: string, patient: boolean, ask: () => void): boolean {
    const { attempts, notices } = retries.get(fileId) ?? { attempts: 0, notices: 0 };
    clear(fileId);
    if (attempts > (patient ? PATIENT_RETRIES : policy.maxRetries)) return false;

    const delayMs = retryDelayMs(attempts, policy);
    retries.set(fileId, { attempts: attempts + 1, notices, timer: setTimeout(ask, delayMs) });
    trace("file.get.notfound.retry", { fileId, attempts, delayMs });
    return true;
  }

  /** A server may say that it has the file after every request, and still not find it. */
  function believe(fileId: string): boolean {
    const retry = retries.get(fileId);
    return !retry || ++retry.notices <= MAX_NOTICES;
  }

  function reset(): void {
    for (const fileId of retries.keys()) clear(fileId);
  }

  const has = (fileId: string) => retries.has(fileId);

  return { schedule, pause, clear, believe, reset, has, count: () => retries.size };
}
