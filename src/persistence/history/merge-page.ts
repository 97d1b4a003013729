// How messages from the server and from the cache are joined with those that a chat holds. The chat's list may have
// gaps: it holds stored copies, a preview, and live messages from before and after a lost connection. So paging never
// trusts the list. Each chat's record names two ids, `cursor` and `contiguousTo`, between which nothing is missing;
// older pages are asked for below the one and newer messages above the other. docs/history.md shows how each answer
// moves them.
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
  /**
   * An older page that came late: the chat has already loaded messages older than those that this page was to precede.
   */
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

/** Whether the server has sent the chat's newest page. Until then the chat shows a stored copy or a preview. */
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

/**
 * If messages may be missing between the held ones and the new page, the held ones are dropped. A gap inside the list
 * would never be filled, whereas scrolling up loads the dropped messages again, with the missing ones.
 */
const mergeNewestPage: MergeRule = (held, record, rows, answer) => {
  const { hasMore, newestId, isPassing } = answer;
  const lowestId = minMessageId(rows);
  const joins = lowestId !== null && lowestId <= (record.contiguousTo ?? 0);
  if (isPassing && !joins && record.cursor) return mergePreview(held, record, rows, answer);
  const floor = hasMore === false ? null : lowerOf(lowestId, joins ? record.cursor : null);
  const lines = mergeMessages(floor === null ? held : fromId(held, floor), rows);
  const contiguousTo = Math.max(newestId, joins ? (record.contiguousTo ?? 0) : 0);
  const cursor = floor ?? minMessageId(lines);
  // `hasMore` says whether there are messages older than this page. The chat may hold those already, down to its first;
  // then what its record says is right, and not the page.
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
  // The background work also asks for deltas, from the end of the cached messages. That can be far below those in
  // memory, and older rows would leave a gap.
  const lines = mergeMessages(held, fromId(rows, record.cursor ?? 0));
  const cursor = record.cursor ?? minMessageId(lines);
  return { lines, sync: { ...confirmedNow(), cursor, hasMore: answer.hasMore ?? record.hasMore } };
};

/** To be called when it is certain that nothing is missing between these two ids, and the chat holds what is there. */
export function withLongerRun(state: AppState, key: string, fromId: number, toId: number): AppState {
  const { contiguousTo } = getHistorySync(state, key);
  const joins = contiguousTo !== null && fromId <= contiguousTo && toId > contiguousTo;
  return joins ? patchHistorySync(state, key, { contiguousTo: toId }) : state;
}

function ruleFor({ preview, beforeId }: HistoryResult): MergeRule {
  if (preview) return mergePreview;
  if (beforeId === null) return mergeDelta;
  return beforeId === 0 ? mergeNewestPage : mergeOlderPage;
}

function linesAddedAbove(held: ChatMessage[], lines: ChatMessage[]): number {
  return findListOverlapIndex(held, lines) ?? lines.length - held.length;
}

/**
 * `shift` is the number of lines that came in above: the drawn part of the list moves by it, and the view stays put.
 */
function withLines(state: AppState, key: string, lines: ChatMessage[], sync: SyncPatch, shift = 0): AppState {
  const virtualStart = shiftVirtualStart(state.historyVirtualStart[key], shift) ?? 0;
  const conversations = withEntry(state.conversations, key, lines);
  return patchHistorySync({ ...state, conversations }, key, { ...sync, virtualStart });
}

/**
 * Whether an older page joins the top of the chat without a gap. It does not if the chat has been trimmed or cleared
 * since the page was asked for.
 */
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
