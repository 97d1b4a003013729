import { dmKey, roomKey } from "../../core/model/chat-target";
import { asFlag, asList, asPositiveInteger, asRecord, asText, type UnknownRecord } from "../../core/readers";
import { SMALL_PAGE_ROWS } from "./engine/history-limits";

/** How the header begins to tell that the open chat waits in vain. The answer takes the news away. */
export const NO_HISTORY = "История не отвечает";

/** A `history_result` frame, with its rows still as they came. */
export interface HistoryResult {
  key: string;
  /** Empty in a direct chat. */
  room: string;
  rows: UnknownRecord[];
  /** The highest and the lowest id among the rows; 0 without any. */
  newestId: number;
  oldestId: number;
  /** 0 for the newest page, an id for an older page, null for a delta. */
  beforeId: number | null;
  sinceId: number | null;
  /** Whether older messages exist; null when the answer does not tell. */
  hasMore: boolean | null;
  /** A newest page that says itself that there are no others. */
  isWholeChat: boolean;
  preview: boolean;
  /** With as few rows as a slow connection gets, and more messages below them. Another tab may have asked for it. */
  isSmall: boolean;
  /** Set for every answer of a chat whose whole newest page is on its way, after a small one. */
  isPassing?: boolean;
  readUpToId: number | null;
  deletedIds: number[];
}

const isGiven = (value: unknown) => value !== undefined && value !== null;

/** The conversation that a page of history belongs to; empty when the frame names none. */
export function historyResultKey(frame: UnknownRecord): string {
  const room = asText(frame.room);
  if (room) return roomKey(room);
  const peer = asText(frame.peer);
  return peer && dmKey(peer);
}

/** Null when the frame names no conversation. */
export function readHistoryResult(frame: UnknownRecord): HistoryResult | null {
  const key = historyResultKey(frame);
  if (!key) return null;
  const rows = asList(frame.rows).map(asRecord);
  const beforeId = isGiven(frame.before_id) ? (asPositiveInteger(frame.before_id) ?? 0) : null;
  const ids = rows.flatMap((row) => asPositiveInteger(row.id) ?? []);
  const newestId = Math.max(0, ...ids);
  const isEmptyPage = beforeId !== null && rows.length === 0;
  const hasMore = isGiven(frame.has_more) ? asFlag(frame.has_more) : isEmptyPage ? false : null;
  return {
    key,
    room: asText(frame.room),
    rows,
    newestId,
    oldestId: Math.min(newestId, ...ids),
    beforeId,
    sinceId: asPositiveInteger(frame.since_id),
    hasMore,
    isSmall: rows.length === SMALL_PAGE_ROWS && hasMore !== false,
    isWholeChat: beforeId === 0 && isGiven(frame.has_more) && !asFlag(frame.has_more),
    preview: asFlag(frame.preview),
    readUpToId: asPositiveInteger(frame.read_up_to_id),
    deletedIds: asList(frame.deleted_ids).flatMap((id) => asPositiveInteger(id) ?? []),
  };
}
