import type { ByChat } from "../../core/model/chat-target";
import type { LastReadMark } from "../../core/model/chat-view";
import { deviceStorage } from "../../core/platform/storage";
import { asNumber, asRecord } from "../../core/readers";
import { userStoreKey } from "./user-store";

/** The store's older form holds bare numbers; one above this is a time, not a message id. */
const LARGEST_BARE_ID = 1e12;

// The map is stored as it is, without a version wrapper.
export const lastReadKeyFor = (userId: string) => userStoreKey("tolvira_last_read_v1", userId);

export function loadLastReadForUser(userId: string): ByChat<LastReadMark> {
  const marks: ByChat<LastReadMark> = {};
  for (const [chatKey, value] of Object.entries(asRecord(userId && deviceStorage.getJson(lastReadKeyFor(userId))))) {
    const mark = readMark(value);
    if (mark) marks[chatKey] = mark;
  }
  return marks;
}

/** Another tab or device may have read further in some chats. No mark ever falls; if none rises, it is the same map. */
export function joinReadMarks(marks: ByChat<LastReadMark>, others: ByChat<LastReadMark>): ByChat<LastReadMark> {
  const risen = Object.entries(others).flatMap(([key, { id = 0, ts = 0 }]) => {
    const mark = raisedMark(marks[key], id, ts);
    return mark ? [[key, mark] as const] : [];
  });
  return risen.length > 0 ? { ...marks, ...Object.fromEntries(risen) } : marks;
}

export function saveLastReadForUser(userId: string, marks: ByChat<LastReadMark>): void {
  if (userId) deviceStorage.setJson(lastReadKeyFor(userId), joinReadMarks(loadLastReadForUser(userId), marks));
}

/** The mark after a message with this id and time was read; null when neither is newer. 0 stands for unknown. */
export function raisedMark(mark: LastReadMark | undefined, id: number, ts = 0): LastReadMark | null {
  const risen = { ...(id > (mark?.id ?? 0) && { id }), ...(ts > (mark?.ts ?? 0) && { ts }) };
  return risen.id || risen.ts ? { ...mark, ...risen } : null;
}

function readMark(value: unknown): LastReadMark | null {
  if (typeof value === "number") return readMark(value > LARGEST_BARE_ID ? { ts: value } : { id: value });
  const id = asNumber(asRecord(value).id) ?? 0;
  const ts = asNumber(asRecord(value).ts) ?? 0;
  return id > 0 || ts > 0 ? { ...(id > 0 && { id }), ...(ts > 0 && { ts }) } : null;
}
