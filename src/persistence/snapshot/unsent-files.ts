import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import type { ChatMessage } from "../../core/model/message";
import { tabStorage } from "../../core/platform/storage";
import { withMark } from "../messages/delivery-marks";
import { mergeConversations } from "../messages/merge-messages";
import { normalizeStoredMessageList } from "../messages/stored-message";
import { readChatMap } from "../stores/stored-keys";
import { userStoreKey } from "../stores/user-store";

const keyFor = (userId: string) => userStoreKey("tolvira_unsent_files_v1", userId);

/** An own file that the server has not accepted. */
function isUnsentFile({ kind, id, attachment }: ChatMessage): boolean {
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

/** The stored chats with their unsent files, all marked as failed: their bytes were lost with the page. */
export function withUnsentFiles(userId: string, stored: ByChat<ChatMessage[]>): ByChat<ChatMessage[]> {
  const kept = readChatMap(tabStorage.getJson(keyFor(userId)), normalizeStoredMessageList);
  const mark = (line: ChatMessage) => (isUnsentFile(line) ? withMark(line, "error") : line);
  const chats = Object.entries(mergeConversations(stored, kept));
  return Object.fromEntries(chats.map(([key, lines]) => [key, lines.map(mark)]));
}
