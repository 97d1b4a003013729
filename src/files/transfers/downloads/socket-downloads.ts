import { asFileName, asName } from "../../../core/bounded-text";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { type FileMeta, UNKNOWN_PEER } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asPositiveInteger, asRawText, asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import type { FileWishes } from "../file-wishes";
import { findTransfer, toFileMeta } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import { withoutFileOffer } from "../transfer-state";
import type { RunningDownloads } from "./running-downloads";

interface SocketDownloadsOptions {
  store: Store;
  wishes: FileWishes;
  fileGet: FileGetQueue;
  downloads: RunningDownloads;
  allowFullAutoDownload: (file: FileMeta) => boolean;
  disableFileHttp: (reason: string) => void;
}

function decodeBase64(data: string): Uint8Array<ArrayBuffer> | null {
  try {
    const text = atob(data);
    const bytes = new Uint8Array(text.length);
    for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
    return bytes;
  } catch {
    return null;
  }
}

/** Files that arrive inside the socket. Every tab hears these frames, whichever tab asked for them. */
export function createSocketDownloads(options: SocketDownloadsOptions) {
  const { store, wishes, fileGet, downloads } = options;

  function begin(fileId: string, frame: GatewayMessage): void {
    const size = asPositiveInteger(frame.size) ?? 0;
    const file = toFileMeta({ name: asFileName(frame.name), size, mime: asName(frame.mime) });
    const earlier = downloads.get(fileId);
    const asked = wishes.isAsked(fileId);
    const wish = wishes.get(fileId);
    if (earlier?.channel === "http" || earlier?.channel === "ended") return;
    fileGet.noteStream(fileId);
    if (!asked && !wish?.accepted && !options.allowFullAutoDownload(file)) {
      // The request is over, so that a click on the file makes a new one.
      if (wish) downloads.giveUp(fileId, "preview_only");
      // The file has been accepted in another tab.
      else store.set((state) => withoutFileOffer(state, fileId));
      return;
    }
    if (wish?.httpFailure) options.disableFileHttp(wish.httpFailure);
    if (earlier?.stream && earlier.received > 0) {
      // The server sends the file from its first byte. The stream has the beginning already, which would be saved
      // twice.
      downloads.fail(fileId);
      return;
    }

    pushDebugEvent("file.download.begin", { fileId, size, silent: !asked });
    const isOwn = findTransfer(store.get(), fileId)?.direction === "out";
    const sender = { peer: asText(frame.from) || UNKNOWN_PEER, room: asText(frame.room) || null };
    downloads.open(fileId, file, "socket", { record: { name: file.name, size, ...(!isOwn && sender) } });
    if (asked) store.set({ status: `Скачивание: ${file.name}` });
  }

  function takeChunk(fileId: string, frame: GatewayMessage): void {
    const download = downloads.get(fileId);
    if (download?.channel !== "socket") {
      // The rest of an unwanted stream delays the one that the user has asked for since.
      fileGet.touch(fileId);
      return;
    }
    const bytes = decodeBase64(asRawText(frame.data));
    if (!bytes?.length || downloads.take(download, bytes)) return;
    pushDebugEvent("file.http.stream_error", { fileId });
    downloads.fail(fileId, "stream_failed", "stream_post_failed");
  }

  function end(fileId: string): void {
    const download = downloads.get(fileId);
    if (download?.channel !== "socket") return;
    const { size, received } = download;
    pushDebugEvent("file.download.complete", { fileId, received, status: "legacy" });
    // The chunks of a file do not say where they belong. So only the total size shows that one was lost or unreadable.
    if (size > 0 && received !== size) downloads.fail(fileId);
    else downloads.complete(download);
  }

  return { begin, takeChunk, end };
}
