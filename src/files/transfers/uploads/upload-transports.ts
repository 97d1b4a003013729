import { sleep } from "../../../core/async/sleep";
import type { ReportIncident } from "../../../core/diagnostics/report-incident";
import { type FileTransfer, UPLOAD_FAILED } from "../../../core/model/files";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { Store } from "../../../core/store";
import { advanceProgress } from "../progress-meter";
import { isRetryableUploadError } from "../retry-policy";
import type { FileTransferStateFeature } from "../transfer-state";
import { sendSocketChunks } from "./socket-upload";
import { type HttpUploadFailure, sendTusPieces } from "./tus-upload";
import type { AcceptedUploadJob, FileUploadJob } from "./upload-job";

const INCIDENT_DEDUPE_MS = 60_000;
const COMPLETION_RETRY_MS = 500;

export interface UploadTransportOptions extends Pick<FileTransferStateFeature, "updateTransferByLocalId"> {
  store: Store;
  send: Send;
  /** Bytes that the socket has taken and not yet put on the network. */
  getBufferedAmount: () => number;
  disableFileHttp: (reason: string) => void;
  reportIncident: ReportIncident;
}

/** Moves the bytes of accepted offers and writes what becomes of them into the state. */
export function createUploadTransports(options: UploadTransportOptions) {
  const { store, send, getBufferedAmount } = options;

  /** An aborted job's record belongs to whoever aborted it, and nobody else hears of a signed-out user's files. */
  function report(job: FileUploadJob, change: Partial<FileTransfer>, status?: string): void {
    if (job.aborted || store.get().selfId !== job.userId) return;
    options.updateTransferByLocalId(job.localId, (transfer) => ({ ...transfer, ...change }));
    if (status) store.set({ status });
  }

  function reportProgress(job: FileUploadJob): void {
    if (!advanceProgress(job, job.bytesSent, job.file.size)) return;
    report(job, { status: "uploading", progress: job.lastProgress });
  }

  function reportUploaded(job: FileUploadJob): void {
    report(job, { status: "uploaded", progress: 100 }, `Файл загружен: ${job.name}`);
  }

  function reportFailed(job: FileUploadJob): void {
    report(job, { status: "error", error: UPLOAD_FAILED }, `Ошибка загрузки: ${job.name}`);
  }

  function reportHttpFailure(job: AcceptedUploadJob, { reason, httpStatus }: HttpUploadFailure): void {
    const detail = {
      file_id: job.fileId,
      local_id: job.localId,
      name: job.file.name || null,
      mime: job.file.type || null,
      size: job.file.size,
      reason,
      http_status: httpStatus,
      can_fallback: false,
      transport: "http",
    };
    const key = `file_upload_failed:${job.fileId}:${reason}`;
    options.reportIncident("file_upload_failed", detail, { key, dedupeMs: INCIDENT_DEDUPE_MS });
    report(job, { status: "error", error: reason }, `Ошибка загрузки: ${job.name} (${reason})`);
  }

  async function uploadViaGateway(job: AcceptedUploadJob): Promise<void> {
    let unbroken = isSignedInAndConnected(store.get());
    const stopWatching = store.subscribe(() => {
      unbroken &&= isSignedInAndConnected(store.get());
    });
    const link = { send, getBufferedAmount, isUnbroken: () => unbroken };
    const sent = await sendSocketChunks(job, link, () => reportProgress(job)).finally(stopWatching);
    if (sent) reportUploaded(job);
    else reportFailed(job);
  }

  /** HTTP outlives the socket, which a hidden tab closes; the completion waits for the next connection. */
  async function announceCompletion(job: AcceptedUploadJob): Promise<void> {
    while (!job.aborted) {
      if (isSignedInAndConnected(store.get()) && send({ type: "file_upload_complete", file_id: job.fileId })) {
        reportUploaded(job);
        return;
      }
      await sleep(COMPLETION_RETRY_MS);
    }
  }

  async function uploadViaHttp(job: AcceptedUploadJob, uploadUrl: string): Promise<void> {
    const failure = await sendTusPieces(job, uploadUrl, () => reportProgress(job));
    if (!failure) return announceCompletion(job);
    if (!isRetryableUploadError(failure.reason, failure.httpStatus)) return reportHttpFailure(job, failure);

    options.disableFileHttp(failure.reason);
    report(job, { status: "uploading", error: null }, `HTTP-загрузка недоступна (${failure.reason}). Резервный канал…`);
    return uploadViaGateway(job);
  }

  return { uploadViaHttp, uploadViaGateway, reportFailed };
}
