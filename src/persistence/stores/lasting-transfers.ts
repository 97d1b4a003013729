import type { AppState } from "../../core/model/app-state";
import { dmKey, roomKey } from "../../core/model/chat-target";
import { type FileTransfer, isFailedOwnTransfer } from "../../core/model/files";
import type { ChatMessage } from "../../core/model/message";
import { isPlaying } from "../../core/platform/object-urls";

export function chatKeyOfTransfer({ room, peer }: FileTransfer): string {
  return room ? roomKey(room) : dmKey(peer);
}

/** Whether an own line of the chat stands for this upload. */
export function isLineOfUpload({ kind, attachment }: ChatMessage, { id, localId }: FileTransfer): boolean {
  if (kind !== "out" || attachment?.kind !== "file") return false;
  return attachment.localId === localId || (id !== null && attachment.fileId === id);
}

/**
 * The finished transfers that neither a clearing nor the list's limit may remove: those whose file is playing, as its
 * player would lose it, and failed uploads, whose line in the chat would pass for sent.
 */
export function isLastingTransfer({ conversations }: AppState, transfer: FileTransfer): boolean {
  if (isPlaying(transfer.url)) return true;
  if (!isFailedOwnTransfer(transfer)) return false;
  const lines = conversations[chatKeyOfTransfer(transfer)];
  // A chat that has not been loaded yet may still hold the line.
  return !lines || lines.some((line) => isLineOfUpload(line, transfer));
}
