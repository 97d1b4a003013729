import { memoizeLast } from "../../core/dom/reconcile";
import { fileBadgeKind } from "../../core/format/files/file-badge";
import { formatHandle } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import type { ChatSearchFilter } from "../../core/model/chat-view";
import type { ChatMessage, FileAttachment } from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/conversation-keys";
import { audioSearchFlag } from "./search-query";

const LINK = /(?:https?:\/\/|www\.)\S/i;
const NO_MESSAGES: readonly ChatMessage[] = [];

type SearchFlag = Exclude<ChatSearchFilter, "all">;

export interface SearchableMessage {
  text: string;
  attachmentName: string | null;
  /** The sender's id, name and handle in one text. */
  senderTokens: string;
  flags: SearchFlag[];
}

export function hasLink(text: string): boolean {
  return LINK.test(text);
}

function fileFlag({ name, mime }: FileAttachment): SearchFlag {
  const kind = fileBadgeKind(name, mime);
  if (kind === "audio") return audioSearchFlag(name, mime);
  return kind === "image" || kind === "video" ? "media" : "files";
}

function senderTokensOf(id: string, friends: AppState["friends"], profiles: AppState["profiles"]): string {
  const friend = friends.find((entry) => entry.id === id);
  const name = friend?.display_name || profiles[id]?.display_name;
  const handle = friend?.handle || profiles[id]?.handle;
  return [id, name, handle, formatHandle(handle)].filter(Boolean).join(" ");
}

function toSearchable({ text, attachment }: ChatMessage, senderTokens: string): SearchableMessage {
  const file = attachment?.kind === "file" ? attachment : null;
  const flags = file ? [fileFlag(file)] : [];
  if (hasLink(text)) flags.push("links");
  return { text, attachmentName: file?.name ?? null, senderTokens, flags };
}

const buildSearchable = memoizeLast(
  (messages: readonly ChatMessage[], friends: AppState["friends"], profiles: AppState["profiles"]) => {
    const senders = new Set(messages.map(({ from }) => from));
    const tokens = new Map([...senders].map((id) => [id, senderTokensOf(id, friends, profiles)]));
    return messages.map((message) => toSearchable(message, tokens.get(message.from) ?? ""));
  },
);

/** One entry per line of the selected chat, at the line's index; the same list until the lines or the names change. */
export function searchableMessagesForSelected(state: AppState): readonly SearchableMessage[] {
  const messages = state.conversations[selectedConversationKey(state)] ?? NO_MESSAGES;
  return buildSearchable(messages, state.friends, state.profiles);
}
