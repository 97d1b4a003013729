import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { FileMeta } from "../../../core/model/files";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import type { Store } from "../../../core/store";
import { retryPolicyFor } from "../retry-policy";
import { createNotFoundRetries } from "./not-found-retries";
import { canBackgroundPrefetch, type FilePriority, type FileRequest, fileGetEnqueueGate } from "./prefetch-gate";
import type { TraceRequest } from "./request-trace";
import { createUrlWaiters } from "./url-waiters";

const MIN_RENEWAL_INTERVAL_MS = 1500;

export interface EnqueueOptions extends Partial<FileRequest> {
  /** The bytes at hand proved unusable, so having them is no reason to skip the request. */
  recover?: boolean;
}

interface FileGetQueueOptions {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
  isFileHttpDisabled: () => boolean;
  isUploadActive: (fileId: string) => boolean;
  isDownloadActive: (fileId: string, recover: boolean) => boolean;
  /** The user wants a file whose download exists already, perhaps only as a background job. */
  promoteDownload: (fileId: string) => void;
  resolveFileMeta: (fileId: string) => FileMeta;
}

interface Flight extends FileRequest {
  timer?: ReturnType<typeof setTimeout>;
  armedAt: number;
  /** The user asked for the file after this silent request had left. */
  overtaken: boolean;
}

function countOf(requests: ReadonlyMap<string, FileRequest>, wanted: FilePriority): number {
  return [...requests.values()].filter(({ priority }) => priority === wanted).length;
}

/** Turns wishes for files into "file_get" requests, a few at a time and the user's own first. */
export function createFileGetQueue(options: FileGetQueueOptions) {
  const { store, send, deviceCaps, isUploadActive, resolveFileMeta } = options;
  /** In arrival order. */
  const waiting = new Map<string, FileRequest>();
  const flights = new Map<string, Flight>();
  /** Who wants each file. Every tab sees every answer, and one without an entry here is meant for another tab. */
  const askers = new Map<string, "user" | "client">();

  const trace: TraceRequest = (event, detail) =>
    pushDebugEvent(event, {
      ...detail,
      queued_high: countOf(waiting, "high"),
      queued_prefetch: countOf(waiting, "prefetch"),
      inflight: flights.size,
      inflight_prefetch: countOf(flights, "prefetch"),
      waiters: waiters.count(),
      not_found_retry: retries.count(),
    });
  const waiters = createUrlWaiters({ send, resolveFileMeta, trace });
  const policy = retryPolicyFor("file_not_found", deviceCaps);
  const retries = createNotFoundRetries({ store, policy, isUploadActive, enqueue, trace });

  const isSilent = (fileId: string) => askers.get(fileId) === "client";
  const isRequested = (fileId: string) => askers.get(fileId) === "user";

  function markSilent(fileId: string): void {
    if (!isRequested(fileId)) askers.set(fileId, "client");
  }

  function markRequested(fileId: string): void {
    askers.set(fileId, "user");
  }

  /** The wish for the file is over, whoever had it. */
  function clearSilent(fileId: string): void {
    askers.delete(fileId);
  }

  function busyReason(fileId: string, recover: boolean) {
    if (options.isDownloadActive(fileId, recover)) return "download_active";
    if (flights.has(fileId)) return "already_inflight";
    return waiting.has(fileId) ? "already_queued" : null;
  }

  /** Makes whatever is under way for the file the user's own. */
  function takeOver(fileId: string): void {
    const flight = flights.get(fileId);
    if (flight?.silent) flight.overtaken = true;
    if (askers.has(fileId)) markRequested(fileId);
    const request = waiting.get(fileId);
    if (request?.priority === "prefetch") waiting.delete(fileId);
    if (request) waiting.set(fileId, { priority: "high", silent: false });
    options.promoteDownload(fileId);
    drain();
  }

  function enqueue(fileId: string, { priority = "high", silent = false, recover = false }: EnqueueOptions = {}): void {
    if (!fileId) return;
    const request = { priority, silent };
    const refusal = fileGetEnqueueGate(store.get(), deviceCaps, request);
    const reason = refusal ?? busyReason(fileId, recover);
    if (reason) {
      trace("file.get.enqueue.skip", { fileId, ...request, reason });
      if (!refusal && !silent) takeOver(fileId);
      return;
    }
    if (!silent) markRequested(fileId);
    waiting.set(fileId, request);
    trace("file.get.enqueue", { fileId, ...request });
    drain();
  }

  function startWaiting(priority: FilePriority, limit: number): void {
    for (const [fileId, request] of waiting) {
      if (flights.size >= deviceCaps.fileGetMax || countOf(flights, priority) >= limit) return;
      if (request.priority === priority) startFileGet(fileId, request);
    }
  }

  function drain(): void {
    if (!isSignedInAndConnected(store.get())) return;
    startWaiting("high", deviceCaps.fileGetMax);
    if (canBackgroundPrefetch(store.get(), deviceCaps)) startWaiting("prefetch", deviceCaps.fileGetPrefetch);
  }

  function startFileGet(fileId: string, request: FileRequest): void {
    waiting.delete(fileId);
    if (isUploadActive(fileId)) {
      trace("file.get.start_deferred", { fileId, ...request });
      retries.schedule(fileId, request);
      if (!request.silent) store.set({ status: "Файл ещё загружается на сервер" });
      return;
    }
    retries.pause(fileId);
    const flight = { ...request, armedAt: 0, overtaken: false };
    flights.set(fileId, flight);
    if (request.silent) markSilent(fileId);
    else markRequested(fileId);
    trace("file.get.start", { fileId, ...request });

    // A preview is worth an address at most, never the whole file through the socket.
    const overHttp = request.silent || !options.isFileHttpDisabled();
    trace("file.get.transport", { fileId, transport: overHttp ? "http" : "ws" });
    const sent = send({ type: "file_get", file_id: fileId, ...(overHttp && { transport: "http" }) });
    trace(sent ? "file.get.send" : "file.get.send_fail", { fileId });
    if (sent) {
      armTimeout(fileId, flight);
    } else {
      flights.delete(fileId);
      askers.delete(fileId);
    }
  }

  function armTimeout(fileId: string, flight: Flight): void {
    clearTimeout(flight.timer);
    flight.armedAt = Date.now();
    flight.timer = setTimeout(() => {
      flights.delete(fileId);
      // The user's wish stands: a late answer is still theirs.
      if (isSilent(fileId)) askers.delete(fileId);
      trace("file.get.timeout", { fileId });
      drain();
    }, deviceCaps.fileGetTimeoutMs);
  }

  /** Bytes are arriving, so the request is alive. */
  function touch(fileId: string): void {
    const flight = flights.get(fileId);
    if (flight && Date.now() - flight.armedAt >= MIN_RENEWAL_INTERVAL_MS) armTimeout(fileId, flight);
  }

  /** The server's answer has been taken over; the slot is free. */
  function finish(fileId: string): void {
    const flight = flights.get(fileId);
    if (!flight) return;
    clearTimeout(flight.timer);
    flights.delete(fileId);
    trace("file.get.finish", { fileId });
    // The answer may have come before the click and been spent on a thumbnail alone.
    if (flight.overtaken && !options.isDownloadActive(fileId, false)) enqueue(fileId);
    drain();
  }

  function dropQueue(fileId: string): void {
    if (waiting.delete(fileId)) trace("file.get.drop_queue", { fileId });
  }

  function reset(): void {
    trace("file.get.reset");
    for (const { timer } of flights.values()) clearTimeout(timer);
    for (const map of [waiting, flights, askers]) map.clear();
    retries.reset();
    waiters.reset();
  }

  return {
    enqueue,
    drain,
    finish,
    touch,
    dropQueue,
    reset,
    isSilent,
    markSilent,
    clearSilent,
    isRequested,
    markRequested,
    scheduleNotFoundRetry: retries.schedule,
    clearNotFoundRetry: retries.clear,
    requestFreshHttpDownloadUrl: waiters.request,
    tryResolveHttpWaiterFromFileUrl: waiters.tryResolve,
    rejectHttpWaiter: waiters.reject,
  };
}

export type FileGetQueue = ReturnType<typeof createFileGetQueue>;
