import { dayKey } from "../../core/format/time/day";
import type { ChatMessage } from "../../core/model/message";
import { memoizeLast } from "../../core/same-inputs";
import { type AlbumRun, collectAlbumRun, lastAlbumItem } from "../album/album-run";
import type { ChatState } from "../chat-view";
import type { AttachmentContext } from "../media/attachment-info";
import { type GroupPlace, isSameMessageGroup } from "./message-groups";

export type AlbumLineItem = GroupPlace & { kind: "album"; startIdx: number; endIdx: number; items: AlbumRun };
export type MessageLineItem = GroupPlace & { kind: "message"; msgIdx: number; msg: ChatMessage };

export type ChatLineItem =
  { kind: "date"; ts: number } | { kind: "unread"; unreadCount: number } | AlbumLineItem | MessageLineItem;

export interface LineWindow extends AttachmentContext {
  state: ChatState;
  msgs: readonly ChatMessage[];
  mobileUi: boolean;
  boardUi: boolean;
  /** The messages to draw: from `virtualStart` up to, but without, `virtualEnd`. */
  virtualStart: number;
  virtualEnd: number;
  /** The message before which the unread divider stands; -1 for none. */
  unreadInsertIdx: number;
  unreadCount: number;
}

/** Each pair of neighbours is asked about three times running: for a run's end, the separator and a run's start. */
const isAnotherDay = memoizeLast((previousTs: number | undefined, ts: number) => {
  const day = dayKey(ts);
  return day !== "" && (previousTs === undefined || dayKey(previousTs) !== day);
});

function startsNewDay(msgs: readonly ChatMessage[], index: number): boolean {
  const message = msgs[index];
  return message !== undefined && isAnotherDay(msgs[index - 1]?.ts, message.ts);
}

/** Looks past the edges of the window, so that a line looks the same wherever the window stands. */
function continuesGroup({ msgs, unreadInsertIdx }: LineWindow, index: number): boolean {
  return index !== unreadInsertIdx && isSameMessageGroup(msgs[index - 1], msgs[index]) && !startsNewDay(msgs, index);
}

function isGroupTail(view: LineWindow, index: number): boolean {
  return !view.boardUi && view.msgs[index]?.kind !== "sys" && !continuesGroup(view, index + 1);
}

function lineAt(view: LineWindow, index: number, msg: ChatMessage): AlbumLineItem | MessageLineItem {
  const continues = continuesGroup(view, index);
  const run = collectAlbumRun(view, index);
  if (!run || run.length === 1) {
    return { kind: "message", msgIdx: index, msg, continues, tail: isGroupTail(view, index) };
  }
  const endIdx = lastAlbumItem(run).idx;
  return { kind: "album", startIdx: index, endIdx, items: run, continues, tail: isGroupTail(view, endIdx) };
}

/** Visits only the window, so its cost does not grow with the conversation. */
export function buildChatLineItems(view: LineWindow): ChatLineItem[] {
  const { msgs, virtualStart, virtualEnd, unreadInsertIdx, unreadCount } = view;
  const items: ChatLineItem[] = [];
  for (let index = virtualStart; index < virtualEnd; index += 1) {
    const msg = msgs[index];
    if (!msg) break;
    if (startsNewDay(msgs, index)) items.push({ kind: "date", ts: msg.ts });
    if (index === unreadInsertIdx) items.push({ kind: "unread", unreadCount });
    const line = lineAt(view, index, msg);
    items.push(line);
    if (line.kind === "album") index = line.endIdx;
  }
  return items;
}
