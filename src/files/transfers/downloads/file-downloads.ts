import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asText } from "../../../core/readers";
import type { FileLimits } from "../../file-limits";
import { createFileErrorHandler, type FileErrorOptions } from "./file-errors";
import { createFileUrlHandler, type FileUrlOptions } from "./file-url-handler";
import { createHttpJobRunner, type HttpJobOptions } from "./http-download-job";
import { createHttpDownloadQueue } from "./http-download-queue";
import { createSocketDownloads } from "./socket-downloads";

interface FileDownloadsOptions extends HttpJobOptions, FileUrlOptions, FileErrorOptions {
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
  const { fileGet, downloads } = options;
  const runner = createHttpJobRunner(options);
  const httpDownloadQueue = createHttpDownloadQueue({ ...options, run: runner.run, onDropped });
  const socket = createSocketDownloads(options);
  const handlers = new Map<string, FrameHandler>([
    ["file_url", createFileUrlHandler(options, httpDownloadQueue)],
    ["file_download_begin", withFileId(socket.begin)],
    ["file_chunk", withFileId(socket.takeChunk)],
    ["file_download_complete", withFileId(socket.end)],
    ["file_error", createFileErrorHandler(options, httpDownloadQueue)],
  ]);

  function onDropped(fileId: string): void {
    downloads.abandon(fileId, "dropped");
    downloads.updateRecord(fileId, { status: "offering" });
  }

  function handleMessage(frame: GatewayMessage): boolean {
    handlers.get(frame.type)?.(frame);
    return handlers.has(frame.type);
  }

  /** Makes a background download the user's own. */
  function promoteDownload(fileId: string): void {
    if (!downloads.get(fileId)) return;
    fileGet.markRequested(fileId);
    httpDownloadQueue.promote(fileId);
  }

  function reset(): void {
    httpDownloadQueue.reset();
    runner.reset();
    downloads.reset();
  }

  return { handleMessage, promoteDownload, reset };
}
