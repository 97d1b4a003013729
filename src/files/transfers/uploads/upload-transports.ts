import type { ReportIncident } from "../../../core/diagnostics/report-incident";
import { type FileTransfer, UPLOAD_FAILED } from "../../../core/model/files";
import { waitForConnection } from "../http/connection-wait";
import { advanceProgress } from "../progress-meter";
import { sendSocketChunks } from "./socket-upload";
import { type HttpUploadFailure, sendTusPieces } from "./tus-upload";
import { createUploadCompletion, type UploadCompletionOptions } from "./upload-completion";
import type { AcceptedUploadJob, FileUploadJob } from "./upload-job";

const INCIDENT_DEDUPE_MS = 60_000;

export interface UploadTransportOptions extends UploadCompletionOptions {
  /** Bytes that the socket has taken and not yet put on the network. */
  getBufferedAmount: () => number;
  disableFileHttp: (reason: string) => void;
  reportIncident: ReportIncident;
}

/** Moves the bytes of accepted offers and writes what becomes of them into the state. */
export function createUploadTransports(options: UploadTransportOptions) {
  const { store, send, getBufferedAmount } = options;
  const completion = createUploadCompletion(options);

  /**
   * Writes the upload's progress or end into the state. Not for an aborted upload, whose record was settled when it was
   * aborted, and not after another user has signed in, who must not see this one's files.
   */
  function report(job: FileUploadJob, change: Partial<FileTransfer>, status?: string): void {
    if (job.aborted || store.get().selfId !== job.userId) return;
    options.updateTransferByLocalId(job.localId, (transfer) => ({ ...transfer, ...change }));
    if (status) store.set({ status });
  }

  function reportProgress(job: FileUploadJob): void {
    if (!advanceProgress(job, job.bytesSent, job.file.size)) return;
    // 100 is for a file of which the server has been told that it is complete.
    report(job, { status: "uploading", progress: Math.min(99, job.lastProgress) });
  }

  function reportFailed(job: FileUploadJob, reason?: string): void {
    const status = `Ошибка загрузки: ${job.name}${reason ? ` (${reason})` : ""}`;
    report(job, { status: "error", error: reason ?? UPLOAD_FAILED }, status);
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
    reportFailed(job, reason);
  }

  function reportEnd(job: AcceptedUploadJob, hasArrived: boolean): void {
    if (hasArrived) report(job, { status: "uploaded", progress: 100 }, `Файл загружен: ${job.name}`);
    else reportFailed(job);
  }

  /** Answers whether the file has arrived. */
  async function uploadViaGateway(job: AcceptedUploadJob): Promise<boolean> {
    let unbroken = store.get().authed;
    const stopWatching = store.subscribe(() => {
      unbroken &&= store.get().authed;
    });
    const link = { send, getBufferedAmount, isUnbroken: () => unbroken };
    const isSent = await sendSocketChunks(job, link, () => reportProgress(job));
    const hasArrived = isSent && (await completion.complete(job, link));
    stopWatching();
    reportEnd(job, hasArrived);
    return hasArrived;
  }

  async function uploadViaHttp(job: AcceptedUploadJob, uploadUrl: string): Promise<void> {
    const failure = await sendTusPieces(job, uploadUrl, {
      onProgress: () => reportProgress(job),
      waitForConnection: () => waitForConnection(store),
    });
    if (!failure) {
      reportEnd(job, await completion.complete(job));
      return;
    }
    const { reason, canFallBack } = failure;
    if (!canFallBack) {
      reportHttpFailure(job, failure);
      return;
    }
    report(job, { status: "uploading", error: null }, `HTTP-загрузка недоступна (${reason}). Резервный канал…`);
    // HTTP is switched off only if the same file then gets through the socket. Otherwise the fault may lie elsewhere.
    if (await uploadViaGateway(job)) options.disableFileHttp(reason);
  }

  const { ask, takeAnswer } = completion;
  return { uploadViaHttp, uploadViaGateway, reportFailed, ask, takeAnswer };
}
