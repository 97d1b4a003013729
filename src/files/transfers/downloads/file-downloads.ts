/*
 * Routes five types of gateway file frames to their handlers, which share one HTTP queue with the
 * wish check, the stream-closed event and the reset. A "file_url" can open a record in `downloads`
 * and queue an HTTP job for it, while the begin, chunk and complete frames go to the socket side.
 * Record and job are separate, so whatever ends a download from here must deal with both.
 */
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { STREAM_OUTCOMES } from "../../../core/platform/service-worker/protocol";
import { asOneOf, asRecord, asText } from "../../../core/readers";
import type { FileLimits } from "../../file-limits";
import { createFileErrorHandler, type FileErrorOptions } from "./file-errors";
import { createFileUrlHandler, type FileUrlOptions } from "./file-url-handler";
import { createHttpJobRunner, type HttpJobOptions } from "./http-download-job";
import { createHttpDownloadQueue } from "./http-download-queue";
import { createSocketDownloads } from "./socket-downloads";

interface FileDownloadsOptions extends HttpJobOptions, FileUrlOptions, FileErrorOptions {
  disableFileHttp: (reason: string) => void;
  limits: FileLimits;
}

type FrameHandler = (frame: GatewayMessage) => void;

function withFileId(handle: (fileId: string, frame: GatewayMessage) => void): FrameHandler {
  return (frame) => {
    const fileId = asText(frame.file_id);
    if (fileId) handle(fileId, frame);
  };
}

/** Turns the server's answers to "file_get" and "file_accept" into files. */
export function createFileDownloadsFeature(options: FileDownloadsOptions) {
  const { store, wishes, downloads } = options;
  const httpDownloadQueue = createHttpDownloadQueue({
    ...options,
    run: createHttpJobRunner(options),
    // The record is opened before its job is queued, so a job that is dropped leaves a record to
    // give up.
    onDropped: (fileId) => downloads.giveUp(fileId, "dropped"),
  });
  const socket = createSocketDownloads(options);
  const handlers = new Map<string, FrameHandler>([
    ["file_url", createFileUrlHandler(options, httpDownloadQueue)],
    ["file_download_begin", withFileId(socket.begin)],
    ["file_chunk", withFileId(socket.takeChunk)],
    ["file_download_complete", withFileId(socket.end)],
    ["file_error", createFileErrorHandler(options, httpDownloadQueue)],
  ]);

  function handleMessage(frame: GatewayMessage): boolean {
    handlers.get(frame.type)?.(frame);
    // Goes by the type alone: a known frame without a file id is ignored above, yet still answers
    // true.
    return handlers.has(frame.type);
  }

  /** Answers whether the wish for a file needs no request, because the bytes are on their way or here already. */
  function serveWish(fileId: string, recover: boolean): boolean {
    // No record counts as "awaited". There, `recover` skips the memory copy and answers false; on
    // any other channel it changes nothing.
    const channel = downloads.get(fileId)?.channel ?? "awaited";
    if (channel === "awaited") return !recover && downloads.serveFromMemory(fileId);
    // The job may have been queued as a silent prefetch before the user asked.
    if (wishes.isAsked(fileId)) httpDownloadQueue.promote(fileId);
    return true;
  }

  /** Every tab hears of every stream. */
  function handlePwaStreamClosed(detail: unknown): void {
    const { streamId, outcome } = asRecord(detail);
    const download = downloads.findByStream(asText(streamId));
    if (!download) return;
    // A quiet job skips its failure handling when it ends, so the outcome passed to `closeStream`
    // decides, with "lost" for an unknown one.
    httpDownloadQueue.abort(download.fileId, "stream_closed", { quiet: true });
    downloads.closeStream(download, asOneOf(outcome, STREAM_OUTCOMES) ?? "lost");
  }

  function reset(): void {
    httpDownloadQueue.reset();
    downloads.reset();
  }

  function giveUpDeleted(): void {
    for (const fileId of downloads.listOrphans()) {
      httpDownloadQueue.abort(fileId, "deleted", { quiet: true });
      downloads.giveUp(fileId, "deleted");
    }
  }
  store.watch(({ fileTransfers }) => [fileTransfers], giveUpDeleted);

  return { handleMessage, serveWish, handlePwaStreamClosed, reset };
}
