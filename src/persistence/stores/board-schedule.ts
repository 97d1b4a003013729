/*
 * Keeps a user's scheduled board posts in a store and defines which of them are valid. Stored
 * values pass through `normalizeBoardSchedule`, which drops malformed posts and those too far
 * ahead. Being overdue is judged separately by `isBoardPostExpired`, so a caller has to ask for
 * that itself.
 */
import { cutText } from "../../core/bounded-text";
import { uniqueBy } from "../../core/lists";
import type { BoardScheduledPost } from "../../core/model/composer";
import { appMsgMaxLen } from "../../core/model/message";
import { asList, asPositiveInteger, asRawText, asRecord } from "../../core/readers";
import { DAY_MS, HOUR_MS } from "../../core/units";
import { readStoredKey } from "./stored-keys";
import { createFieldStore } from "./user-store";

export const MAX_SCHEDULED_POSTS = 40;

const MAX_DELAY_MS = 7 * DAY_MS;
/**
 * 7 days and 12 hours: a post due a week ago can still be published, one due 8 days ago has
 * expired.
 */
const MAX_OVERDUE_MS = MAX_DELAY_MS + 12 * HOUR_MS;

/** How far ahead a post may be scheduled. */
export function maxBoardScheduleDelayMs(): number {
  return MAX_DELAY_MS;
}

/**
 * One missing or unreadable field rejects the whole post. Text made only of spaces is empty after
 * trimming and counts as missing.
 */
function readPost(value: unknown, nowMs: number): BoardScheduledPost | null {
  const record = asRecord(value);
  const id = readStoredKey(record.id);
  const boardId = readStoredKey(record.boardId);
  const text = cutText(asRawText(record.text).trimEnd(), appMsgMaxLen);
  const scheduleAt = asPositiveInteger(record.scheduleAt);
  const createdAt = asPositiveInteger(record.createdAt);
  if (!id || !boardId || !text || !scheduleAt || !createdAt) return null;
  // Only the future is limited here; a time in the past passes.
  return scheduleAt > nowMs + MAX_DELAY_MS ? null : { id, boardId, text, scheduleAt, createdAt };
}

/** News that should have appeared so long ago is better not published. */
export function isBoardPostExpired({ scheduleAt }: BoardScheduledPost): boolean {
  return scheduleAt < Date.now() - MAX_OVERDUE_MS;
}

/** The valid posts, soonest first. One whose time has passed is kept, to be published at once. */
export function normalizeBoardSchedule(items: unknown, { nowMs = Date.now() } = {}): BoardScheduledPost[] {
  const posts = asList(items)
    .map((item) => readPost(item, nowMs))
    .filter((post) => post !== null);
  // The limit of 40 is applied in the given order, before the posts are sorted by time.
  return uniqueBy(posts, (post) => post.id)
    .slice(0, MAX_SCHEDULED_POSTS)
    .sort((a, b) => a.scheduleAt - b.scheduleAt);
}

export const {
  keyFor: boardScheduleKeyFor,
  load: loadBoardScheduleForUser,
  save: saveBoardScheduleForUser,
} = createFieldStore({
  keyPrefix: "tolvira_board_schedule_v1",
  version: 1,
  field: "items",
  normalize: normalizeBoardSchedule,
});
