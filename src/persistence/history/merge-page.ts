// How rows from the server and from the cache enter a conversation. Its list may hold lines with gaps between
// them (a stored copy, a preview, live messages around a dropped connection), so paging never trusts the list:
// it goes down from the record's `cursor` and up from its `contiguousTo`, and nothing is missing between the two.
import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import type { AppState } from "../../core/model/app-state";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import type { HistorySyncRecord } from "../../core/model/sync-status";
import { withEntry } from "../../core/records";
import type { CachedPage } from "../message-cache/cache-operations";
import { withoutHidden } from "../messages/local-removal";
import { findListOverlapIndex, mergeMessages } from "../messages/merge-messages";
import { minMessageId } from "../messages/message-ids";
import type { HistoryResult } from "./history-result";
import { getHistorySync, patchHistorySync } from "./history-sync";
import { shiftVirtualStart } from "./virtual-window";

type SyncPatch = Partial<HistorySyncRecord>;

interface Merge {
  lines: ChatMessage[];
  sync: SyncPatch;
  /** An older page that paging had passed by the time it came. */
  stale?: boolean;
  /** An older page that brought nothing older. */
  stalled?: boolean;
}

type MergeRule = (held: ChatMessage[], record: HistorySyncRecord, rows: ChatMessage[], answer: HistoryResult) => Merge;

const UNCONFIRMED: SyncPatch = { previewOnly: true, source: "cache", reconcilePending: true };

export function confirmedNow(): SyncPatch {
  const lastServerAt = Date.now();
  return { loaded: true, previewOnly: false, loading: false, source: "server", reconcilePending: false, lastServerAt };
}

/** The server has had its say about the newest messages; a stored copy or a preview does not count. */
export function isConfirmed({ loaded, previewOnly }: HistorySyncRecord): boolean {
  return loaded && !previewOnly;
}

function lowerOf(a: number | null, b: number | null): number | null {
  return a === null || b === null ? (a ?? b) : Math.min(a, b);
}

function fromId(lines: ChatMessage[], lowestId: number): ChatMessage[] {
  return lines.filter((line) => (serverMessageId(line) ?? lowestId) >= lowestId);
}

const mergePreview: MergeRule = (held, record, rows) => ({
  lines: mergeMessages(held, rows),
  sync: isConfirmed(record) ? {} : UNCONFIRMED,
});

/** Older lines that the page does not reach are dropped: paging up brings them back without a gap. */
const mergeNewestPage: MergeRule = (held, record, rows, { hasMore, newestId }) => {
  const lowestId = minMessageId(rows);
  const joins = lowestId !== null && lowestId <= (record.contiguousTo ?? 0);
  const floor = hasMore === false ? null : lowerOf(lowestId, joins ? record.cursor : null);
  const lines = mergeMessages(floor === null ? held : fromId(held, floor), rows);
  const contiguousTo = Math.max(newestId, joins ? (record.contiguousTo ?? 0) : 0);
  const cursor = floor ?? minMessageId(lines);
  // The page knows of older messages than its own, but not whether paging up has reached the first of them.
  const holdsOlder = joins && isConfirmed(record) && record.cursor !== null && record.cursor < lowestId;
  const more = hasMore !== false && (holdsOlder ? record.hasMore : true);
  return { lines, sync: { ...confirmedNow(), cursor, contiguousTo, hasMore: more } };
};

const mergeOlderPage: MergeRule = (held, record, rows, { beforeId, hasMore }) => {
  const cursor = lowerOf(record.cursor, minMessageId(rows));
  const stale = record.cursor !== null && (beforeId ?? 0) > record.cursor;
  const stalled = !stale && cursor === record.cursor;
  const paging = stale ? { cursor } : { cursor, hasMore: !stalled && hasMore !== false };
  const sync = isConfirmed(record) ? { ...confirmedNow(), ...paging } : paging;
  return { lines: mergeMessages(held, rows), sync, stale, stalled };
};

const mergeDelta: MergeRule = (held, record, rows, answer) => {
  if (!isConfirmed(record)) return mergePreview(held, record, rows, answer);
  // A delta asked for the cache's sake may start far below the lines in memory.
  const lines = mergeMessages(held, fromId(rows, record.cursor ?? 0));
  const joins = record.contiguousTo !== null && (answer.sinceId ?? 0) <= record.contiguousTo;
  const sync = {
    ...confirmedNow(),
    cursor: record.cursor ?? minMessageId(lines),
    hasMore: answer.hasMore ?? record.hasMore,
    ...(joins && { contiguousTo: Math.max(record.contiguousTo ?? 0, answer.newestId) }),
  };
  return { lines, sync };
};

function ruleFor({ preview, beforeId }: HistoryResult): MergeRule {
  if (preview) return mergePreview;
  if (beforeId === null) return mergeDelta;
  return beforeId === 0 ? mergeNewestPage : mergeOlderPage;
}

function linesAddedAbove(held: ChatMessage[], lines: ChatMessage[]): number {
  return findListOverlapIndex(held, lines) ?? lines.length - held.length;
}

/** `shift` keeps the virtual window on the lines that the reader sees. */
function withLines(state: AppState, key: string, lines: ChatMessage[], sync: SyncPatch, shift = 0): AppState {
  const virtualStart = shiftVirtualStart(state.historyVirtualStart[key], shift) ?? 0;
  const conversations = withEntry(state.conversations, key, lines);
  return patchHistorySync({ ...state, conversations }, key, { ...sync, virtualStart });
}

/** Whether an older page ends where the chat's lines begin. They may have been trimmed or cleared since it was asked. */
export function reachesHeldLines(state: AppState, key: string, beforeId: number): boolean {
  const lowestId = state.historyCursor[key] ?? minMessageId(state.conversations[key] ?? []);
  return lowestId !== null && beforeId >= lowestId;
}

export function withServerPage(state: AppState, answer: HistoryResult, rows: ChatMessage[]): AppState {
  const { key, beforeId } = answer;
  const held = state.conversations[key] ?? [];
  const record = getHistorySync(state, key);
  const merge = ruleFor(answer)(held, record, rows, answer);
  const { sync, stale = false, stalled = false } = merge;
  const lines = withoutHidden(state, merge.lines);
  const shift = beforeId === null || answer.preview || stale ? 0 : linesAddedAbove(held, lines);
  pushDebugEvent("history.apply", {
    key,
    rows: answer.rows.length,
    before_id: beforeId,
    stale_before: stale,
    delta: lines.length - held.length,
    prepend_shift: shift,
    cursor: sync.cursor ?? record.cursor,
    prev_cursor: record.cursor,
    cursor_stalled: stalled,
    has_more_in: answer.hasMore,
    has_more_effective: sync.hasMore ?? record.hasMore,
  });
  return withLines(state, key, lines, sync, shift);
}

/** The cache's newest rows, shown until the server's newest page confirms them. */
export function withCachedTail(state: AppState, key: string, { rows, meta }: CachedPage, sync: SyncPatch): AppState {
  const lines = mergeMessages(state.conversations[key] ?? [], withoutHidden(state, rows));
  return withLines(state, key, lines, { ...UNCONFIRMED, hasMore: meta && !meta.backfilled, ...sync });
}

export function withCachedOlderRows(state: AppState, key: string, rows: ChatMessage[]): AppState {
  const held = state.conversations[key] ?? [];
  const lines = mergeMessages(held, withoutHidden(state, rows));
  const sync = { cursor: minMessageId(rows), loading: false };
  return withLines(state, key, lines, sync, linesAddedAbove(held, lines));
}
