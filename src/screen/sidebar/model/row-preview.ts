/*
 * Derives a row's second line, time, draft flag and reaction from a chat's draft and its last
 * message. A draft takes over the second line, but the time and the reaction still come from the
 * last message. A chat with neither yields nulls and no draft flag.
 */
import { ellipsize } from "../../../core/format/ellipsize";
import { collapseWhitespace } from "../../../core/format/message-preview";
import { formatTimeHm } from "../../../core/format/time/time-of-day";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import { UNNAMED_FILE } from "../../../core/model/files";
import { type ChatMessage, type FileAttachment, fileOf } from "../../../core/model/message";
import type { SidebarState } from "./sidebar-state";

const MAX_LINE_LENGTH = 84;
const IMAGE_NAME = /\.(png|jpe?g|gif|webp|bmp|ico|svg)$/i;

export interface SidebarRowPreview {
  /** The row's second line. */
  sub: string | null;
  time: string | null;
  hasDraft: boolean;
  reactionEmoji: string | null;
}

function looksLikeImage({ name, mime = "" }: FileAttachment): boolean {
  // Either sign is enough: a file without a MIME type is judged by its extension, in any letter
  // case.
  return mime.toLowerCase().startsWith("image/") || IMAGE_NAME.test(name);
}

function describeContent(message: ChatMessage): string {
  const file = fileOf(message);
  if (!file) return collapseWhitespace(message.text);
  return looksLikeImage(file) ? "Фото" : `Файл: ${file.name || UNNAMED_FILE}`;
}

function describeMessage(state: SidebarState, message: ChatMessage, chat: ChatTarget["kind"]): string {
  const content = describeContent(message);
  // Stops before a prefix is added, so that a blank message doesn't leave a bare "Вы: " behind.
  if (!content) return "";
  if (message.from === state.selfId) return `Вы: ${content}`;
  return chat !== "dm" && message.from ? `${message.from}: ${content}` : content;
}

/** The most frequent reaction to a message of the user's own. */
function getOwnLastReactionEmoji({ kind, reactions }: ChatMessage): string | null {
  if (kind !== "out" || !reactions) return null;
  // The sort is stable, so on a tie the reaction listed first in `counts` wins. Empty counts give
  // null.
  return Object.entries(reactions.counts).sort(([, a], [, b]) => b - a)[0]?.[0] ?? null;
}

export function buildSidebarRowPreview(state: SidebarState, target: ChatTarget): SidebarRowPreview {
  const key = conversationKey(target);
  // Whitespace is collapsed first, so a draft of mere spaces counts as none.
  const draft = collapseWhitespace(state.drafts[key] ?? "");
  const last = state.conversations[key]?.at(-1);
  const line = draft ? `Черновик: ${draft}` : last && describeMessage(state, last, target.kind);
  return {
    sub: line ? ellipsize(line, MAX_LINE_LENGTH) : null,
    time: last ? formatTimeHm(last.ts) : null,
    hasDraft: draft !== "",
    reactionEmoji: last ? getOwnLastReactionEmoji(last) : null,
  };
}
