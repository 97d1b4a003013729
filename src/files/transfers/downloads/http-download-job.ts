import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { ReportIncident } from "../../../core/diagnostics/report-incident";
import type { FileMeta } from "../../../core/model/files";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isReturning } from "../../../core/model/state/account/online";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import { asRecord, asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import type { FileWishes } from "../file-wishes";
import { waitForConnection } from "../http/connection-wait";
import { isDataPlaneFailure, resumableDownload, TAKEN_OVER } from "../http/resumable-download";
import { NO_PROGRESS } from "../progress-meter";
import type { FileGetQueue } from "../requests/file-get-queue";
import { retryPolicyFor } from "../retry-policy";
import type { HttpDownloadJob } from "./http-download-queue";
import { DOWNLOAD_FAILED, type FileDownloadState, type RunningDownloads } from "./running-downloads";

const INCIDENT_DEDUPE_MS = 60_000;

export interface HttpJobOptions {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
  wishes: FileWishes;
  fileGet: FileGetQueue;
  downloads: RunningDownloads;
  reportIncident: ReportIncident;
  allowFullAutoDownload: (file: FileMeta) => boolean;
  noteTakenOver: (file: FileMeta) => void;
}

/** Takes one download over HTTP to its end: the file, the socket as a second chance, or an error. */
export function createHttpJobRunner(options: HttpJobOptions) {
  const { store, send, wishes, fileGet, downloads } = options;
  const policy = retryPolicyFor("file_download_http", options.deviceCaps);

  function restart(download: FileDownloadState, reason: string): void {
    // The file must start again from its first byte. A stream has already passed its bytes on to the browser, which
    // cannot take them back, so a streamed download fails instead.
    if (download.stream) throw new Error(`http_download_reset_${reason}`);
    Object.assign(download, { chunks: [], received: 0, ...NO_PROGRESS });
    pushDebugEvent("file.http.reset", { fileId: download.fileId, reason });
    downloads.updateRecord(download.fileId, { status: "downloading", progress: 0 });
  }

  /** The request for a new address travels over the socket, and is repeated when that ends before the answer. */
  async function refreshUrl(fileId: string, signal: AbortSignal): Promise<string> {
    await waitForConnection(store, signal);
    try {
      return (await fileGet.requestFreshHttpDownloadUrl(fileId)).url;
    } catch (error) {
      if (signal.aborted || store.get().authed) throw error;
      return refreshUrl(fileId, signal);
    }
  }

  /** Behind a download that fills a slow link, this would take a minute. */
  function isSigningInAgain(): boolean {
    const state = store.get();
    return state.conn !== "disconnected" && isReturning(state);
  }

  function canFallBack({ fileId, stream, received }: FileDownloadState): boolean {
    const streamHasBegun = stream !== null && received > 0;
    return wishes.isAsked(fileId) && !wishes.get(fileId)?.httpFailure && !streamHasBegun;
  }

  /** A download manager may have shown only now, or while the job waited, that it takes such files from the page. */
  function mayComeNow(download: FileDownloadState): boolean {
    return wishes.isAsked(download.fileId) || options.allowFullAutoDownload(download);
  }

  /** Answers the type that the server gave the file. */
  async function transfer(job: HttpDownloadJob, download: FileDownloadState) {
    const { fileId, url, cancellation } = job;
    const { mime } = await resumableDownload({
      url,
      expectedSize: download.size,
      policy,
      signal: cancellation.signal,
      waitForConnection: () => waitForConnection(store, cancellation.signal),
      canFallBack: () => canFallBack(download),
      refreshUrl: () => refreshUrl(fileId, cancellation.signal),
      onReset: (reason) => restart(download, reason),
      mustGiveWay: () => !wishes.isAsked(fileId) && (job.isUserServed() || isSigningInAgain()),
      onChunk(bytes) {
        if (!downloads.take(download, bytes)) throw new Error("stream_post_failed");
      },
      onProgress({ total }) {
        download.size ||= total ?? 0;
      },
    });
    // The HTTP answer can be complete by its own headers and still be shorter than the file that the gateway announced.
    if (download.received < download.size) throw new Error("incomplete_body");
    return { mime };
  }

  /** Asks for the bytes through the socket. Only when they come is HTTP known to be at fault, and switched off. */
  function fallBack(download: FileDownloadState, httpFailure: string): void {
    const { fileId } = download;
    pushDebugEvent("file.http.fallback", { fileId, reason: httpFailure, mode: "file_get" });
    store.set({ status: `HTTP-скачивание недоступно (${httpFailure}). Резервный канал…` });
    downloads.open(fileId, download, "awaited");
    wishes.want(fileId, { httpFailure });
    fileGet.enqueue(fileId, { recover: true });
  }

  function handleFailure(job: HttpDownloadJob, download: FileDownloadState, error: unknown): void {
    const { fileId, name, mime, size } = download;
    const reason = asText(asRecord(error).message) || DOWNLOAD_FAILED;
    const isCancelled = job.cancellation.signal.aborted;
    if (reason === TAKEN_OVER) options.noteTakenOver(download);
    if (!isCancelled && isDataPlaneFailure(error) && canFallBack(download)) {
      fallBack(download, reason);
      return;
    }

    pushDebugEvent("file.http.error", { fileId, reason });
    fileGet.rejectHttpWaiter(fileId, DOWNLOAD_FAILED);
    const silent = !wishes.isAsked(fileId);
    const asked = { user_requested: !silent, silent, priority: job.priority, queued_ms: Date.now() - job.queuedAtMs };
    options.reportIncident(
      "file_download_failed",
      { file_id: fileId, name, mime, size, reason, can_fallback: false, ...asked },
      { key: `file_download_failed:${fileId}:${reason}`, dedupeMs: INCIDENT_DEDUPE_MS },
    );
    // If the gateway has refused the new address, that refusal has ended the download and told the user why.
    if (downloads.get(fileId) !== download) return;
    if (mayComeNow(download)) downloads.fail(fileId, DOWNLOAD_FAILED, "http_download_failed");
    else downloads.giveUp(fileId, reason);
  }

  function handleSuccess(download: FileDownloadState, servedMime: string | null): void {
    const { fileId, received } = download;
    pushDebugEvent("file.http.complete", { fileId, received });
    downloads.complete(download, { servedMime, confirm: () => send({ type: "file_downloaded", file_id: fileId }) });
  }

  async function run(job: HttpDownloadJob): Promise<void> {
    const download = downloads.get(job.fileId);
    if (!download) return;
    if (!mayComeNow(download)) return downloads.giveUp(job.fileId, "not_allowed");
    const outcome = await transfer(job, download).catch((error: unknown) => ({ error }));
    if (job.quiet) pushDebugEvent("file.http.abort.done", { fileId: job.fileId, reason: "reset_or_quiet" });
    else if ("error" in outcome) handleFailure(job, download, outcome.error);
    else handleSuccess(download, outcome.mime);
  }

  return run;
}
