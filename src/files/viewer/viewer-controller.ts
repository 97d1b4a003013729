/*
 * Decides how a chat file reaches the viewer dialog. Clicks and album steps both end in
 * openFromMessageIndex, which finds the message and then tries, in this order, a known URL, a
 * stream where one can be used, a thumbnail with the full picture fetched behind it, the device
 * cache, and a download. The open dialog in the store is the shared state: navigate and
 * jumpFromViewer find its message again by identity, because a stored index goes stale when the
 * chat changes. Opening a file also resets what recovery has tried for it.
 */
import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import { isImageFile, isPdfFile, isVideoFile } from "../../core/format/files/file-kind";
import { captionOf } from "../../core/format/message-preview";
import type { AppState } from "../../core/model/app-state";
import type { FileMeta } from "../../core/model/files";
import { type ChatMessage, type FileAttachment, fileOf, findSameMessage } from "../../core/model/message";
import { viewedFileOf } from "../../core/model/state/dialogs";
import { isChatSearchActive, selectedConversationKey } from "../../core/model/state/selected-chat";
import { findTransfer } from "../transfers/known-file";
import { resolveMediaAlbum } from "./media-album";
import type { PendingFileViewer } from "./pending-viewer";
import { locateViewedMessage } from "./viewed-message";
import { createViewerRecovery } from "./viewer-recovery";
import {
  canUseViewerStream,
  createViewerSources,
  mergeFileMeta,
  traceFile,
  type ViewerSourceOptions,
} from "./viewer-sources";

/** What the clicked preview knew. */
interface FileViewerOpenHint extends Partial<FileMeta> {
  kindHint?: "image" | "video" | null;
  url?: string | null;
  caption?: string | null;
  fileId?: string | null;
}

interface FileViewerOptions extends ViewerSourceOptions {
  closeModal: () => void;
  ensureIndexVisible: (chatKey: string, count: number, index: number, searching: boolean) => void;
  jumpToChatMsgIdx: (index: number) => void;
}

function gatherFile(state: AppState, attachment: FileAttachment, hint: FileViewerOpenHint) {
  // The attachment's own id wins; the hint helps out while the message has none.
  const fileId = attachment.fileId || hint.fileId || null;
  const transfer = fileId
    ? findTransfer(state, fileId)
    : state.fileTransfers.find(({ localId }) => localId === attachment.localId);
  const thumbUrl = fileId ? state.fileThumbs[fileId]?.url : undefined;
  return { fileId, file: mergeFileMeta(attachment, transfer, hint), transferUrl: transfer?.url, thumbUrl };
}

function isViewable({ name, mime }: FileMeta): boolean {
  return isImageFile(name, mime) || isVideoFile(name, mime) || isPdfFile(name, mime);
}

/** Where the clicked file is now: the chat can have shifted while the viewer's code was loading. */
function indexOfClicked(lines: readonly ChatMessage[], index: number, clickedId: string | null | undefined): number {
  const isClicked = (line: ChatMessage | undefined) => !clickedId || fileOf(line)?.fileId === clickedId;
  // Without an id the given index stands, even out of range, and the caller then finds no message
  // there. With an id, f2 clicked at 1 in a list that is now f2, f3 gives 0, and an id that is
  // nowhere gives -1.
  return isClicked(lines[index]) ? index : lines.findLastIndex(isClicked);
}

/** Opens the file of a message from the quickest source of its bytes, and moves through its album. */
export function createFileViewerFeature(options: FileViewerOptions) {
  const { store } = options;
  const sources = createViewerSources(options);
  const { recoverCurrent, forgetAttempts } = createViewerRecovery(store, sources);

  function openOnThumbnail(request: PendingFileViewer, url: string): void {
    const { chatKey, msgIdx, fileId } = request;
    pushDebugEvent("file.viewer.open.thumb", { chatKey, msgIdx, fileId, hasThumb: true });
    // The standIn mark keeps the thumbnail from being shared as if it were the file.
    sources.show({ ...request, url, standIn: true });
    sources.requestViewerDownload(request, "thumb_prefetch_upgrade");
  }

  async function openFromCacheOrServer(request: PendingFileViewer): Promise<void> {
    const { chatKey, msgIdx, fileId, name, mime } = request;
    // Taken before the await, since the comparison after it would otherwise always match.
    const before = viewedFileOf(store.get());
    const ok = await sources.openFromCache(request);
    pushDebugEvent("file.viewer.open.cache", { chatKey, msgIdx, fileId, ok });
    if (ok) {
      sources.prefetchAlbumNeighbours();
      return;
    }
    // The user may have closed the viewer, or stepped on, while the cache was read.
    if (viewedFileOf(store.get()) !== before) return;
    // A refusal ends the attempt here; offline, the user is left with a status and no dialog.
    if (sources.requireServer("file.viewer.open.blocked", { chatKey, msgIdx, fileId })) {
      const reason = isVideoFile(name, mime) ? "direct_open_video_download" : "direct_open_download";
      sources.requestViewerDownload(request, reason);
    }
  }

  async function openWithoutBytes(request: PendingFileViewer, { kindHint }: FileViewerOpenHint, thumbUrl?: string) {
    const { name, mime } = request;
    if (canUseViewerStream(request, kindHint) && sources.openViewerViaStream(request, "ios_inline_stream_open")) return;
    // The hint outranks the name, but a file that is a video by name or type is not treated as a
    // picture even when hinted as one. Its thumbnail would be a still where the user expects
    // playback, so it goes to the cache or the server.
    const isPicture = (kindHint ? kindHint === "image" : isImageFile(name, mime)) && !isVideoFile(name, mime);
    if (thumbUrl && isPicture) openOnThumbnail(request, thumbUrl);
    else await openFromCacheOrServer(request);
  }

  /** Answers false when the message is not for the viewer, and the caller must find its own way. */
  async function openFromMessageIndex(chatKey: string, index: number, hint: FileViewerOpenHint = {}): Promise<boolean> {
    const lines = store.get().conversations[chatKey] ?? [];
    const msgIdx = indexOfClicked(lines, index, hint.fileId);
    const trace = (step: string, detail: object) =>
      pushDebugEvent(`file.viewer.open.${step}`, { chatKey, msgIdx, ...detail });
    const message = lines[msgIdx];
    const attachment = fileOf(message);
    if (!message || !attachment) {
      trace("skip", { reason: message ? "no_file_attachment" : "bad_idx" });
      return false;
    }
    const { fileId, file, transferUrl, thumbUrl } = gatherFile(store.get(), attachment, hint);
    // A hint or a known thumbnail is enough to let a file of unrecognised type through. Without
    // either, an a.mp3 is turned down here and left to the caller.
    if (!hint.kindHint && !isViewable(file) && !thumbUrl) {
      trace("skip", { reason: "not_media_like", fileId, kindHint: null });
      return false;
    }

    const found = { hasThumb: Boolean(thumbUrl), hasTransferUrl: Boolean(transferUrl) };
    trace("start", { fileId, ...found, hasFallbackUrl: Boolean(hint.url), ...traceFile(file) });
    // A deliberate open starts afresh, so sources that failed earlier may be tried again.
    if (fileId) forgetAttempts(fileId);
    const caption = captionOf(message) || hint.caption || null;
    // The message itself goes along with its index, so that it can be found again after the list
    // has shifted.
    const subject = { ...file, caption, chatKey, msgIdx, line: message };
    // A transfer's URL is preferred to the one that the clicked preview brought.
    const url = transferUrl ?? hint.url;
    if (url) {
      trace("direct_url", { fileId, source: transferUrl ? "transfer" : "fallback" });
      sources.show({ ...subject, fileId, url, autoplay: isVideoFile(file.name, file.mime) });
    } else if (fileId) {
      await openWithoutBytes({ ...subject, fileId }, hint, thumbUrl);
    } else {
      trace("blocked", { reason: "no_file_id" });
      store.set({ status: "Файл пока недоступен" });
    }
    // True also covers the cases in which nothing is on show yet or a status explains why; the
    // caller must not open the file a second way.
    return true;
  }

  function navigate(direction: "prev" | "next"): void {
    const { modal, conversations } = store.get();
    if (modal?.kind !== "file_viewer" || !modal.chatKey || !modal.line) return;
    const { chatKey, line } = modal;
    const lines = conversations[chatKey] ?? [];
    const found = findSameMessage(lines, line);
    // A photo that was deleted from elsewhere still stands between its neighbours.
    const place = found < 0 ? lines.filter(({ ts }) => ts <= line.ts).length : found;
    // The lost photo is put back into a copy just to find its neighbours. With 1 and 3 left and 2
    // on show, one line is no later than 2, so place is 1 and the copy reads 1, 2, 3. This relies
    // on the lines being in time order.
    const shown = found < 0 ? lines.toSpliced(place, 0, line) : lines;
    // No neighbour gives index -1, which reads as undefined and ends the step.
    const neighbour = shown[resolveMediaAlbum(shown, place)?.[`${direction}Idx`] ?? -1];
    // The position is looked up in the real list, since one from the copy can be off by one: photo
    // 3 is at 2 there but at 1 here.
    if (neighbour) void openFromMessageIndex(chatKey, lines.indexOf(neighbour));
  }

  function openAtIndex(index: number): void {
    const { modal } = store.get();
    if (modal?.kind === "file_viewer" && modal.chatKey) void openFromMessageIndex(modal.chatKey, index);
  }

  function jumpFromViewer(): void {
    const state = store.get();
    const viewed = locateViewedMessage(state);
    // There is nowhere to scroll to if the message is gone or another chat is selected, so the
    // viewer stays open.
    if (!viewed || viewed.chatKey !== selectedConversationKey(state)) return;
    options.closeModal();
    // The scroll runs in a later task, after the closing code has returned. The position was
    // located beforehand, because that lookup needs the dialog to be open.
    setTimeout(() => {
      options.ensureIndexVisible(viewed.chatKey, viewed.lines.length, viewed.index, isChatSearchActive(store.get()));
      options.jumpToChatMsgIdx(viewed.index);
    }, 0);
  }

  return { openFromMessageIndex, recoverCurrent, navigate, openAtIndex, jumpFromViewer };
}

export type FileViewerFeature = ReturnType<typeof createFileViewerFeature>;
