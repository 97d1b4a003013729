import { createDebouncer } from "../../../core/async/debounce";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import { isPageHidden } from "../../../core/platform/tab-probes";
import type { Store } from "../../../core/store";
import type { FileLimits } from "../../file-limits";
import { canBackgroundPrefetch, type FilePriority } from "../requests/prefetch-gate";

/** How long a file that the user has asked for goes first. Otherwise no preview would come beside a large one. */
const MAX_LEAD_MS = 60_000;

export interface HttpDownloadJob {
  fileId: string;
  url: string;
  priority: FilePriority;
  /** For a file that the user has asked for while it waited, the time of that. */
  queuedAtMs: number;
  cancellation: AbortController;
  /** Cancelled because nobody wants the file any more: its end concerns nobody. */
  quiet: boolean;
  /** Whether a file that the user has just asked for is being downloaded. */
  isUserServed: () => boolean;
}

interface HttpDownloadQueueOptions {
  store: Store;
  deviceCaps: DeviceCaps;
  limits: FileLimits;
  run: (job: HttpDownloadJob) => Promise<void>;
  /** A waiting background job was given up, because background work has passed to another tab. */
  onDropped: (fileId: string) => void;
}

function ofPriority(jobs: ReadonlyMap<string, HttpDownloadJob>, wanted: FilePriority): HttpDownloadJob[] {
  return [...jobs.values()].filter(({ priority }) => priority === wanted);
}

/** Runs HTTP downloads a few at a time, the user's own first. */
export function createHttpDownloadQueue({ store, deviceCaps, limits, run, onDropped }: HttpDownloadQueueOptions) {
  /** In arrival order. */
  const queued = new Map<string, HttpDownloadJob>();
  const inFlight = new Map<string, HttpDownloadJob>();
  const drainer = createDebouncer(drain);
  const scheduleDrain = () => drainer.scheduleOnce();

  const isUserServed = () =>
    ofPriority(inFlight, "high").some(({ queuedAtMs }) => Date.now() - queuedAtMs < MAX_LEAD_MS);
  const isQueuedOrActive = (fileId: string) => queued.has(fileId) || inFlight.has(fileId);

  function queueState() {
    return {
      queued_high: ofPriority(queued, "high").length,
      queued_prefetch: ofPriority(queued, "prefetch").length,
      inflight: inFlight.size,
      inflight_prefetch: ofPriority(inFlight, "prefetch").length,
    };
  }

  function trace(event: `file.http.${string}`, detail: Record<string, unknown>): void {
    pushDebugEvent(event, { ...detail, ...queueState() });
  }

  function canRunPrefetch(): boolean {
    return limits.httpPrefetchJobs > 0 && canBackgroundPrefetch(store.get(), deviceCaps, { requireLeader: true });
  }

  function start(job: HttpDownloadJob): void {
    const { fileId, priority } = job;
    queued.delete(fileId);
    inFlight.set(fileId, job);
    trace("file.http.start", { fileId, priority });
    void run(job).finally(() => {
      if (inFlight.get(fileId) === job) inFlight.delete(fileId);
      scheduleDrain();
    });
  }

  function startQueued(priority: FilePriority, limit: number): void {
    for (const job of ofPriority(queued, priority)) {
      if (inFlight.size >= limits.httpJobs || ofPriority(inFlight, priority).length >= limit) return;
      start(job);
    }
  }

  function dropQueuedPrefetch(): void {
    for (const { fileId } of ofPriority(queued, "prefetch")) {
      queued.delete(fileId);
      onDropped(fileId);
    }
  }

  function drain(): void {
    if (!store.get().authed) return;
    startQueued("high", limits.httpJobs);
    if (canRunPrefetch()) startQueued("prefetch", limits.httpPrefetchJobs);
    else if (!isPageHidden()) dropQueuedPrefetch();
  }

  function enqueue(fileId: string, url: string, priority: FilePriority): void {
    const cancellation = new AbortController();
    queued.set(fileId, { fileId, url, priority, queuedAtMs: Date.now(), cancellation, quiet: false, isUserServed });
    trace("file.http.enqueue", { fileId, priority });
    scheduleDrain();
  }

  function promote(fileId: string): void {
    const job = queued.get(fileId);
    if (job?.priority !== "prefetch") return;
    queued.delete(fileId);
    queued.set(fileId, { ...job, priority: "high", queuedAtMs: Date.now() });
    trace("file.http.promote", { fileId, reason: "user_request" });
    scheduleDrain();
  }

  function cancel(job: HttpDownloadJob, quiet: boolean): void {
    job.quiet = quiet;
    job.cancellation.abort();
  }

  /** A running job stays in flight until its run has ended. */
  function abort(fileId: string, reason: string, { quiet = false } = {}): void {
    if (!isQueuedOrActive(fileId)) return;
    queued.delete(fileId);
    const job = inFlight.get(fileId);
    if (job) cancel(job, quiet);
    trace("file.http.abort", { fileId, reason });
  }

  function reset(): void {
    for (const job of inFlight.values()) cancel(job, true);
    queued.clear();
    inFlight.clear();
    drainer.cancel();
  }

  store.watch(({ conn, authed, netLeader }) => [conn, authed, netLeader], scheduleDrain);
  document.addEventListener("visibilitychange", scheduleDrain);

  return { enqueue, promote, abort, canRunPrefetch, reset };
}

export type HttpDownloadQueue = ReturnType<typeof createHttpDownloadQueue>;
