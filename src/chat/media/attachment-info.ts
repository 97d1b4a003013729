import { detectFileKind, type FileKind } from "../../core/format/files/file-kind";
import { isTransferActive } from "../../core/format/files/transfer-status";
import type { FileOffer, FileTransfer } from "../../core/model/files";
import { isFailedOwnTransfer, stageOfTransfer, UNNAMED_FILE } from "../../core/model/files";
import { type ChatMessage, type FileAttachment, fileOf, type MessageStatus } from "../../core/model/message";
import { sanitizeMediaUrl } from "../../core/platform/network/urls";
import { asPositiveInteger } from "../../core/readers";
import { memoizeLast } from "../../core/same-inputs";
import type { ChatState } from "../chat-view";

/** All that the state knows about the file of a message. */
export interface AttachmentInfo {
  name: string;
  size: number;
  mime: string | null;
  fileId: string | null;
  /** Both addresses are safe to put on the page. */
  url: string | null;
  thumbUrl: string | null;
  thumbW: number | null;
  thumbH: number | null;
  mediaW: number | null;
  mediaH: number | null;
  transfer: FileTransfer | null;
  /** The ids of the recipients of this very message, as listed in its row: a forwarded copy shares the file, but has others. */
  acceptedBy: string;
  receivedBy: string;
  /** Only while there is no transfer. */
  offer: FileOffer | null;
  kind: FileKind;
  isImage: boolean;
  isVideo: boolean;
  isAudio: boolean;
  hasProgress: boolean;
  /** The delivery mark of an own file that has not left yet, or never did: the same as a text would have. */
  waitingMark: MessageStatus | null;
}

const indexTransfers = memoizeLast((transfers: readonly FileTransfer[]) => {
  // Oldest first, so that the newest transfer of a file is the one that stays in the map.
  const oldestFirst = [...transfers].reverse();
  return {
    byLocalId: new Map(oldestFirst.map((transfer) => [transfer.localId, transfer])),
    byFileId: new Map(oldestFirst.map((transfer) => [transfer.id, transfer])),
  };
});

function transferOfAttachment(state: ChatState, { localId, fileId }: FileAttachment): FileTransfer | null {
  const { byLocalId, byFileId } = indexTransfers(state.fileTransfers);
  return (localId && byLocalId.get(localId)) || (fileId && byFileId.get(fileId)) || null;
}

function listRecipients({ kind, room, to }: ChatMessage, transfer: FileTransfer | null, userIds: string[] = []) {
  return userIds.filter((id) => (room ? kind === "out" && room === transfer?.room : id === to)).join(", ");
}

function safeAddress(address: string | undefined, localOnly: boolean): string | null {
  if (!address || (localOnly && !address.startsWith("blob:"))) return null;
  return sanitizeMediaUrl(address);
}

function waitingMarkOf(
  { status }: ChatMessage,
  transfer: FileTransfer | null,
  { conn }: ChatState,
): MessageStatus | null {
  // The server can have the message without its file.
  if (status && transfer && isFailedOwnTransfer(transfer)) return "error";
  if (!transfer || stageOfTransfer(transfer) !== "unanswered") return null;
  return conn === "connected" ? "sending" : "queued";
}

export interface AttachmentContext {
  /** While a chat shows only a preview of its history, it must not start downloads of its own. */
  history: { previewOnly: boolean };
}

export function resolveAttachmentInfo(
  state: ChatState,
  message: ChatMessage,
  { history }: AttachmentContext,
): AttachmentInfo | null {
  const attachment = fileOf(message);
  if (!attachment) return null;
  const transfer = transferOfAttachment(state, attachment);
  const offer = transfer ? null : (state.fileOffersIn.find(({ id }) => id === attachment.fileId) ?? null);
  const source = transfer ?? offer;
  const name = source?.name || attachment.name || UNNAMED_FILE;
  const mime = attachment.mime || source?.mime || null;
  const fileId = attachment.fileId || source?.id || null;
  const thumb = fileId ? state.fileThumbs[fileId] : undefined;
  const localOnly = history.previewOnly;
  const kind = detectFileKind(name, mime);
  return {
    name,
    size: source?.size || attachment.size,
    mime,
    fileId,
    url: safeAddress(transfer?.url, localOnly),
    thumbUrl: safeAddress(thumb?.url, localOnly),
    thumbW: asPositiveInteger(thumb?.w),
    thumbH: asPositiveInteger(thumb?.h),
    mediaW: asPositiveInteger(thumb?.mediaW),
    mediaH: asPositiveInteger(thumb?.mediaH),
    transfer,
    acceptedBy: listRecipients(message, transfer, transfer?.acceptedBy),
    receivedBy: listRecipients(message, transfer, transfer?.receivedBy),
    offer,
    kind,
    isImage: kind === "image",
    isVideo: kind === "video",
    isAudio: kind === "audio",
    hasProgress: transfer !== null && isTransferActive(transfer),
    waitingMark: waitingMarkOf(message, transfer, state),
  };
}

/** What the controls of a file tell the click handlers about it. */
export function fileDataAttributes(info: AttachmentInfo, msgIdx?: number, caption?: string) {
  return {
    "data-file-id": info.fileId,
    "data-url": info.url,
    "data-name": info.name,
    "data-size": info.size,
    "data-mime": info.mime,
    "data-msg-idx": msgIdx,
    "data-caption": caption || null,
  };
}
