import { fileBadgeKind } from "../../core/format/files/file-badge";
import { formatHandle } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import type { ChatSearchFilter } from "../../core/model/chat-view";
import { type ChatMessage, EMPTY_MESSAGES, type FileAttachment, fileOf } from "../../core/model/message";
import { findFriend } from "../../core/model/state/account/contacts";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { memoizeLast } from "../../core/same-inputs";
import { audioSearchFlag } from "./search-query";

const LINK = /(?:https?:\/\/|www\.)\S/i;

type SearchFlag = Exclude<ChatSearchFilter, "all">;
/** A message may answer several filters: a photo with a link in its caption is among both media and links. */
export type SearchHitFlags = SearchFlag[];

export interface SearchableMessage {
  text: string;
  attachmentName: string | null;
  /** The sender's id, name and handle in one text. */
  senderTokens: string;
  flags: SearchHitFlags;
}

function hasLink(text: string): boolean {
  return LINK.test(text);
}

function fileFlag({ name, mime }: FileAttachment): SearchFlag {
  const kind = fileBadgeKind(name, mime);
  if (kind === "audio") return audioSearchFlag(name, mime);
  return kind === "image" || kind === "video" ? "media" : "files";
}

function senderTokensOf(id: string, friends: AppState["friends"], profiles: AppState["profiles"]): string {
  const friend = findFriend({ friends }, id);
  const name = friend?.display_name || profiles[id]?.display_name;
  const handle = friend?.handle || profiles[id]?.handle;
  return [id, name, handle, formatHandle(handle)].filter(Boolean).join(" ");
}

/** The filters that a message shows up under: a photo with a link in its caption has two. */
export function historyHitFlags(message: ChatMessage): SearchHitFlags {
  const file = fileOf(message);
  const flags = file ? [fileFlag(file)] : [];
  if (hasLink(message.text)) flags.push("links");
  return flags;
}

function toSearchable(message: ChatMessage, senderTokens: string): SearchableMessage {
  return {
    text: message.text,
    attachmentName: fileOf(message)?.name ?? null,
    senderTokens,
    flags: historyHitFlags(message),
  };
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
  const messages = state.conversations[selectedConversationKey(state)] ?? EMPTY_MESSAGES;
  return buildSearchable(messages, state.friends, state.profiles);
}
