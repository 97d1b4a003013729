import { createDeferred, type Deferred } from "../../../core/async/deferred";
import type { FileMeta } from "../../../core/model/files";
import type { GatewayMessage, Send } from "../../../core/model/frames/gateway-message";
import { asText } from "../../../core/readers";
import { type FileUrlInfo, takeFileUrlInfo } from "./file-url-info";
import type { TraceRequest } from "./request-trace";

const FRESH_URL_TIMEOUT_MS = 12_000;

interface UrlWaitersOptions {
  send: Send;
  resolveFileMeta: (fileId: string) => FileMeta;
  trace: TraceRequest;
}

interface Waiter extends Deferred<FileUrlInfo> {
  timer: ReturnType<typeof setTimeout>;
}

/** Running downloads whose address was refused wait here for a new one. They take no slot of the queue. */
export function createUrlWaiters({ send, resolveFileMeta, trace }: UrlWaitersOptions) {
  const waiters = new Map<string, Waiter>();

  function take(fileId: string): Waiter | undefined {
    const waiter = waiters.get(fileId);
    waiters.delete(fileId);
    clearTimeout(waiter?.timer);
    return waiter;
  }

  /** Answers whether a download was waiting. */
  function reject(fileId: string, reason: string): boolean {
    const waiter = take(fileId);
    if (!waiter) return false;
    trace("file.get.url_reject", { fileId, reason });
    waiter.reject(new Error(reason));
    return true;
  }

  function expire(fileId: string): void {
    trace("file.get.url_timeout", { fileId });
    take(fileId)?.reject(new Error("file_url_refresh_timeout"));
  }

  function request(fileId: string): Promise<FileUrlInfo> {
    if (!fileId) return Promise.reject(new Error("missing_file_id"));
    const pending = waiters.get(fileId);
    trace(pending ? "file.get.url_waiter_reuse" : "file.get.url_waiter_begin", { fileId });
    if (pending) return pending.promise;

    const waiter = { ...createDeferred<FileUrlInfo>(), timer: setTimeout(() => expire(fileId), FRESH_URL_TIMEOUT_MS) };
    waiters.set(fileId, waiter);
    trace("file.get.url_waiter_set", { fileId });
    // If the request could not be written, it may still go out with the next connection. So the download goes on
    // waiting, until its timer ends that.
    const sent = send({ type: "file_get", file_id: fileId, transport: "http" });
    trace(sent ? "file.get.url_send" : "file.get.url_send_fail", { fileId });
    return waiter.promise;
  }

  /** Answers whether a waiter took the "file_url" frame. */
  function tryResolve(frame: GatewayMessage): boolean {
    const fileId = asText(frame.file_id);
    if (!waiters.has(fileId)) return false;
    const info = takeFileUrlInfo(frame, resolveFileMeta(fileId));
    if (info.url) {
      take(fileId)?.resolve(info);
      trace("file.get.url_resolve", { fileId });
    } else {
      reject(fileId, "missing_url");
    }
    return true;
  }

  function rejectAll(reason: string): void {
    for (const fileId of waiters.keys()) reject(fileId, reason);
  }

  return { request, tryResolve, reject, rejectAll, count: () => waiters.size };
}
