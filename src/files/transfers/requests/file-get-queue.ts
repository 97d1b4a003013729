import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { FileMeta } from "../../../core/model/files";
import type { Send } from "../../../core/model/frames/gateway-message";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import type { Store } from "../../../core/store";
import type { FileWishes } from "../file-wishes";
import { findTransfer } from "../known-file";
import { retryPolicyFor } from "../retry-policy";
import { createNotFoundRetries } from "./not-found-retries";
import { canBackgroundPrefetch, type FilePriority, fileGetEnqueueGate } from "./prefetch-gate";
import type { TraceRequest } from "./request-trace";
import { createUrlWaiters } from "./url-waiters";

const MIN_RENEWAL_INTERVAL_MS = 1500;

export interface EnqueueOptions {
  priority?: FilePriority;
  /** Made by the client for a preview: it writes no status line and saves nothing. */
  silent?: boolean;
  /** The bytes at hand proved unusable, so having them is no reason to skip the request. */
  recover?: boolean;
  /** The server has just said that it has the file. */
  isReady?: boolean;
}

interface FileGetQueueOptions {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
  wishes: FileWishes;
  isFileHttpDisabled: () => boolean;
  isUploadActive: (fileId: string) => boolean;
  /** Answers whether the wish needs no request, because the file is being downloaded or is here already. */
  serveWish: (fileId: string, recover: boolean) => boolean;
  /** The server has not answered in time, or is not asked for this file. */
  onUnanswered: (fileId: string) => void;
  allowFullAutoDownload: (file: FileMeta) => boolean;
  resolveFileMeta: (fileId: string) => FileMeta;
}

interface Flight {
  priority: FilePriority;
  timer: ReturnType<typeof setTimeout>;
  armedAt: number;
}

function countOf(priorities: Iterable<FilePriority>, wanted: FilePriority): number {
  return [...priorities].filter((priority) => priority === wanted).length;
}

/** Turns wishes for files into "file_get" requests, a few at a time and the user's own first. */
export function createFileGetQueue(options: FileGetQueueOptions) {
  const { store, send, deviceCaps, wishes, isUploadActive, resolveFileMeta } = options;
  /** In arrival order. */
  const waiting = new Map<string, FilePriority>();
  const flights = new Map<string, Flight>();
  let sendsWholeFiles = false;

  const flying = (priority: FilePriority) =>
    countOf(
      [...flights.values()].map((flight) => flight.priority),
      priority,
    );
  const trace: TraceRequest = (event, detail) =>
    pushDebugEvent(event, {
      ...detail,
      queued_high: countOf(waiting.values(), "high"),
      queued_prefetch: countOf(waiting.values(), "prefetch"),
      inflight: flights.size,
      inflight_prefetch: flying("prefetch"),
      waiters: waiters.count(),
      not_found_retry: retries.count(),
    });
  const waiters = createUrlWaiters({ send, resolveFileMeta, trace });
  const retries = createNotFoundRetries({ policy: retryPolicyFor("file_not_found", deviceCaps), trace });

  function enqueue(fileId: string, asked: EnqueueOptions = {}): void {
    const { priority = "high", silent = false, recover = false, isReady = false } = asked;
    if (!fileId) return;
    const refusal = fileGetEnqueueGate(store.get(), deviceCaps, { priority, silent });
    if (refusal) {
      trace("file.get.enqueue.skip", { fileId, priority, silent, reason: refusal });
      return;
    }
    if (silent || wishes.isAsked(fileId)) wishes.want(fileId);
    else wishes.want(fileId, { fetch: true });
    const canWait = silent && !(isReady && retries.believe(fileId));
    const reason = busyReason(fileId, priority, canWait, recover);
    if (reason) trace("file.get.enqueue.skip", { fileId, priority, silent, reason });
    else request(fileId, priority);
  }

  function busyReason(fileId: string, priority: FilePriority, canWait: boolean, recover: boolean) {
    if (options.serveWish(fileId, recover)) return "download_active";
    if (flights.has(fileId)) return "already_inflight";
    // The server did not have the file, and a timer will ask again. A preview can wait for that, but a user's click
    // asks at once.
    if (canWait && retries.has(fileId)) return "not_found_retry";
    const queued = waiting.get(fileId);
    return queued === "high" || queued === priority ? "already_queued" : null;
  }

  function request(fileId: string, priority: FilePriority): void {
    waiting.delete(fileId);
    waiting.set(fileId, priority);
    trace("file.get.enqueue", { fileId, priority });
    drain();
  }

  function startWaiting(priority: FilePriority, limit: number): void {
    for (const [fileId, queued] of waiting) {
      if (flights.size >= deviceCaps.fileGetMax || flying(priority) >= limit) return;
      if (queued === priority) startFileGet(fileId, priority);
    }
  }

  function drain(): void {
    if (!store.get().authed) return;
    startWaiting("high", deviceCaps.fileGetMax);
    if (canBackgroundPrefetch(store.get(), deviceCaps)) startWaiting("prefetch", deviceCaps.fileGetPrefetch);
  }

  /**
   * For a preview only the file's HTTP address is asked for. Sending a whole file through the socket would hold up the
   * user's messages.
   */
  function isMeantForHttp(fileId: string): boolean {
    const isSocketMeant = options.isFileHttpDisabled() || wishes.get(fileId)?.httpFailure !== undefined;
    return !wishes.isAsked(fileId) || !isSocketMeant;
  }

  /** Some servers know no HTTP addresses, and send the whole file through the socket where one is asked for. */
  function noteStream(fileId: string): void {
    sendsWholeFiles ||= wishes.get(fileId) !== undefined && isMeantForHttp(fileId);
  }

  /** Whether a file that the user has not asked for is asked for. A server that sends whole files has no previews. */
  function isWorthAsking(fileId: string): boolean {
    if (!sendsWholeFiles) return true;
    return !findTransfer(store.get(), fileId)?.url && options.allowFullAutoDownload(resolveFileMeta(fileId));
  }

  function startFileGet(fileId: string, priority: FilePriority): void {
    waiting.delete(fileId);
    if (!wishes.isAsked(fileId) && !isWorthAsking(fileId)) {
      options.onUnanswered(fileId);
      return;
    }
    if (isUploadActive(fileId)) {
      trace("file.get.start_deferred", { fileId, priority });
      askLater(fileId);
      if (wishes.isAsked(fileId)) store.set({ status: "Файл ещё загружается на сервер" });
      return;
    }
    retries.pause(fileId);
    trace("file.get.start", { fileId, priority });
    const overHttp = isMeantForHttp(fileId);
    trace("file.get.transport", { fileId, transport: overHttp ? "http" : "ws" });
    const sent = send({ type: "file_get", file_id: fileId, ...(overHttp && { transport: "http" }) });
    trace(sent ? "file.get.send" : "file.get.send_fail", { fileId });
    awaitAnswer(fileId, priority);
  }

  /** Also for a request that has left by other means, such as an accepted offer. */
  function awaitAnswer(fileId: string, priority: FilePriority): void {
    clearTimeout(flights.get(fileId)?.timer);
    const timer = setTimeout(() => {
      trace("file.get.timeout", { fileId });
      options.onUnanswered(fileId);
    }, deviceCaps.fileGetTimeoutMs);
    flights.set(fileId, { priority, timer, armedAt: Date.now() });
  }

  /** Bytes are arriving, so the request is alive. */
  function touch(fileId: string): void {
    const flight = flights.get(fileId);
    if (flight && Date.now() - flight.armedAt >= MIN_RENEWAL_INTERVAL_MS) awaitAnswer(fileId, flight.priority);
  }

  /** The request is over, wherever it stood; its slot is free. */
  function finish(fileId: string): void {
    waiting.delete(fileId);
    retries.clear(fileId);
    const flight = flights.get(fileId);
    if (!flight) return;
    clearTimeout(flight.timer);
    flights.delete(fileId);
    trace("file.get.finish", { fileId });
    drain();
  }

  /** The server does not have the file yet. Answers false when it has been asked often enough. */
  function askLater(fileId: string): boolean {
    clearTimeout(flights.get(fileId)?.timer);
    flights.delete(fileId);
    const asked = wishes.isAsked(fileId);
    const willAsk = retries.schedule(fileId, asked, () => {
      if (!options.serveWish(fileId, false)) request(fileId, wishes.isAsked(fileId) ? "high" : "prefetch");
    });
    drain();
    return willAsk;
  }

  /** Puts the unanswered requests back in the queue. Their answers were lost with the connection. */
  function takeBack(): void {
    for (const [fileId, { priority, timer }] of flights) {
      clearTimeout(timer);
      waiting.set(fileId, priority);
      // HTTP may have failed only because the network was going, so the file may try HTTP again.
      delete wishes.get(fileId)?.httpFailure;
    }
    flights.clear();
    waiters.rejectAll("connection_lost");
  }

  store.watch(
    ({ authed }) => [authed],
    ({ authed }) => (authed ? drain() : takeBack()),
  );

  function reset(): void {
    trace("file.get.reset");
    for (const { timer } of flights.values()) clearTimeout(timer);
    waiting.clear();
    flights.clear();
    retries.reset();
    waiters.rejectAll("reset");
  }

  return {
    enqueue,
    awaitAnswer,
    askLater,
    finish,
    touch,
    noteStream,
    isWorthAsking,
    reset,
    requestFreshHttpDownloadUrl: waiters.request,
    tryResolveHttpWaiterFromFileUrl: waiters.tryResolve,
    rejectHttpWaiter: waiters.reject,
  };
}

export type FileGetQueue = ReturnType<typeof createFileGetQueue>;
