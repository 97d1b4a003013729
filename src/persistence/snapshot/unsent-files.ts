import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import { type FileTransfer, isFailedOwnTransfer } from "../../core/model/files";
import type { ChatMessage, FileAttachment } from "../../core/model/message";
import { tabStorage } from "../../core/platform/storage";
import { withMark } from "../messages/delivery-marks";
import { mergeConversations } from "../messages/merge-messages";
import { normalizeStoredMessageList } from "../messages/stored-message";
import { isLineOfUpload } from "../stores/lasting-transfers";
import { readChatMap } from "../stores/stored-keys";
import { userStoreKey } from "../stores/user-store";

const keyFor = (userId: string) => userStoreKey("tolvira_unsent_files_v1", userId);

/** An own file that the server has not accepted. */
function isUnsentFile(line: ChatMessage): line is ChatMessage & { attachment: FileAttachment } {
  const { kind, id, attachment } = line;
  return kind === "out" && !id && attachment?.kind === "file" && !attachment.fileId;
}

/**
 * Only the tab that offered such a file has its line. Another tab's snapshot of the chats lacks it, and may replace the
 * one of this tab while this tab reloads. So the tab keeps these lines for itself, too.
 */
export function saveUnsentFiles(userId: string, { conversations }: AppState): void {
  const chats = Object.entries(conversations).map(([key, lines]) => [key, lines.filter(isUnsentFile)] as const);
  tabStorage.setJson(keyFor(userId), Object.fromEntries(chats.filter(([, lines]) => lines.length > 0)));
}

/**
 * A stored line as the new page shows it. An unsent file has failed, since its bytes were lost with the old page. But after
 * a shutdown the stored chats can be older than the transfers, and the server may have accepted the file since.
 */
function restoreLine(line: ChatMessage, transfers: readonly FileTransfer[]): ChatMessage | [] {
  if (!isUnsentFile(line)) return line;
  const record = transfers.find((transfer) => isLineOfUpload(line, transfer));
  if (!record?.id) return withMark(line, "error");
  // The server has the file's message. The history brings it, unless the user has deleted it since.
  if (!isFailedOwnTransfer(record)) return [];
  // The upload was cut off. A server may list such a message only once it has the whole file, so the line stays, and
  // joins the message by the file's id.
  return withMark({ ...line, attachment: { ...line.attachment, fileId: record.id } }, "error");
}

/** The stored chats with their unsent files. */
export function withUnsentFiles(
  userId: string,
  stored: ByChat<ChatMessage[]>,
  transfers: readonly FileTransfer[],
): ByChat<ChatMessage[]> {
  const kept = readChatMap(tabStorage.getJson(keyFor(userId)), normalizeStoredMessageList);
  // Few chats have such files, and a start goes through the lines of all.
  const restore = (lines: ChatMessage[]) =>
    lines.some(isUnsentFile) ? lines.flatMap((line) => restoreLine(line, transfers)) : lines;
  const chats = Object.entries(mergeConversations(stored, kept));
  return Object.fromEntries(chats.map(([key, lines]) => [key, restore(lines)]));
}
