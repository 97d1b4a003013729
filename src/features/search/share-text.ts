/*
 * Builds the plain text for sharing search hits, one line for each hit. The line formatters return
 * an empty string for a hit that cannot be shown, and `joinFilled` drops it, so the exported
 * functions need no check of their own.
 */
import { formatSenderLabel, formatTargetLabel } from "../../core/format/labels";
import { formatSearchHistoryAttachmentLabel } from "../../core/format/message-preview";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import type { UserSearchResult } from "../../core/model/directory";
import type { ChatMessage } from "../../core/model/message";

export interface SharedHistoryHit {
  target: ChatTarget;
  /** Index of the message in that conversation. */
  idx: number;
}

function joinFilled(parts: readonly string[], separator: string): string {
  // Empty parts go before joining, so no separator is left dangling: ["", "text"] with ": " gives
  // "text".
  return parts.filter(Boolean).join(separator).trim();
}

function formatSearchHistoryBody(message: ChatMessage): string {
  // The attachment is named only when the message has no text beyond blanks.
  return message.text.trim() || formatSearchHistoryAttachmentLabel(message.attachment);
}

function formatSearchHistoryShareLine(state: AppState, { target, idx }: SharedHistoryHit): string {
  const message = state.conversations[conversationKey(target)]?.[idx];
  if (!message) return "";
  const prefix = joinFilled([formatTargetLabel(state, target), formatSenderLabel(state, message.from)], " — ");
  return joinFilled([prefix, formatSearchHistoryBody(message)], ": ");
}

function formatSearchServerShareLine(state: AppState, { id, board, group }: UserSearchResult): string {
  if (!id) return "";
  // Rooms are labelled through the state, and `board` wins if both flags are set. What remains is
  // treated as a person.
  if (board || group) return formatTargetLabel(state, { kind: board ? "board" : "group", id });
  const name = state.profiles[id]?.display_name?.trim();
  return name ? `${name} (ID: ${id})` : `ID: ${id}`;
}

export function formatSearchHistoryShareText(state: AppState, hits: readonly SharedHistoryHit[]): string {
  const lines = hits.map((hit) => formatSearchHistoryShareLine(state, hit));
  return joinFilled(lines, "\n");
}

export function formatSearchServerShareText(state: AppState, hits: readonly UserSearchResult[]): string {
  const lines = hits.map((hit) => formatSearchServerShareLine(state, hit));
  return joinFilled(lines, "\n");
}
