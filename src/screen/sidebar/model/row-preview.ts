import { ellipsize } from "../../../core/format/ellipsize";
import { getSenderLabel, withUserNamed } from "../../../core/format/labels";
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
  return mime.toLowerCase().startsWith("image/") || IMAGE_NAME.test(name);
}

function describeContent(message: ChatMessage): string {
  const file = fileOf(message);
  if (!file) return collapseWhitespace(message.text);
  return looksLikeImage(file) ? "Фото" : `Файл: ${file.name || UNNAMED_FILE}`;
}

function describeMessage(state: SidebarState, message: ChatMessage, inRoom: boolean): string {
  const content = describeContent(message);
  if (!content) return "";
  if (message.from === state.selfId) return `Вы: ${content}`;
  if (message.kind === "sys") return withUserNamed(content, message.from, getSenderLabel(state, message.from));
  return inRoom && message.from ? `${getSenderLabel(state, message.from)}: ${content}` : content;
}

/** The most frequent reaction to a message of the user's own. */
function getOwnLastReactionEmoji({ kind, from, reactions }: ChatMessage, selfId: string | null): string | null {
  if (!reactions || kind === "sys" || (kind !== "out" && from !== selfId)) return null;
  const given = Object.entries(reactions.counts).filter(([emoji, count]) => emoji && count > 0);
  return given.sort(([, a], [, b]) => b - a)[0]?.[0] ?? null;
}

function shorten(line: string): string {
  return ellipsize(line, MAX_LINE_LENGTH);
}

export function buildSidebarRowPreview(state: SidebarState, target: ChatTarget): SidebarRowPreview {
  const key = conversationKey(target);
  const draft = collapseWhitespace(state.drafts[key] ?? "");
  const last = state.conversations[key]?.at(-1);
  const line = draft ? `Черновик: ${draft}` : last && describeMessage(state, last, target.kind !== "dm");
  return {
    sub: line ? shorten(line) : null,
    time: last ? formatTimeHm(last.ts) : null,
    hasDraft: draft !== "",
    reactionEmoji: last ? getOwnLastReactionEmoji(last, state.selfId) : null,
  };
}
