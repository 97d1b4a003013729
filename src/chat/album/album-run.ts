import { captionOf } from "../../core/format/message-preview";
import { dayKey } from "../../core/format/time/day";
import { isFailedOwnTransfer } from "../../core/model/files";
import { type ChatMessage, messageSelectionKey } from "../../core/model/message";
import type { ChatState } from "../chat-view";
import { isSameAlbumGroup } from "../lines/message-groups";
import { type AttachmentContext, type AttachmentInfo, resolveAttachmentInfo } from "../media/attachment-info";

const MAX_ALBUM_ITEMS = 12;

export interface AlbumRunItem {
  /** Index of the message in the conversation. */
  idx: number;
  msg: ChatMessage;
  info: AttachmentInfo;
}

export type AlbumRun = readonly [AlbumRunItem, ...AlbumRunItem[]];

interface AlbumSource extends AttachmentContext {
  state: ChatState;
  msgs: readonly ChatMessage[];
  virtualEnd: number;
  /** The message before which the unread divider stands, which also parts an album; -1 for none. */
  unreadInsertIdx: number;
}

function isAlbumMedia({ kind }: ChatMessage, info: AttachmentInfo): boolean {
  const { isImage, isVideo, offer, transfer, url, fileId, waitingMark } = info;
  // A tile has no room for an error and its retry.
  if (transfer && isFailedOwnTransfer(transfer)) return false;
  return kind !== "sys" && (isImage || isVideo) && !offer && Boolean(url || fileId || waitingMark);
}

function albumItemAt(source: AlbumSource, idx: number): AlbumRunItem | null {
  const msg = idx < source.virtualEnd ? source.msgs[idx] : undefined;
  const info = msg && resolveAttachmentInfo(source.state, msg, source);
  return info && isAlbumMedia(msg, info) ? { idx, msg, info } : null;
}

/** The pictures and videos that one sender posted in a row from `startIdx` on, under one caption at most. */
export function collectAlbumRun(source: AlbumSource, startIdx: number): AlbumRun | null {
  const first = albumItemAt(source, startIdx);
  if (!first) return null;
  const run: [AlbumRunItem, ...AlbumRunItem[]] = [first];
  let caption = captionOf(first.msg);
  while (run.length < MAX_ALBUM_ITEMS) {
    const last = lastAlbumItem(run);
    const next = last.idx + 1 === source.unreadInsertIdx ? null : albumItemAt(source, last.idx + 1);
    if (!next || dayKey(next.msg.ts) !== dayKey(last.msg.ts) || !isSameAlbumGroup(last.msg, next.msg)) break;
    const nextCaption = captionOf(next.msg);
    if (caption && nextCaption && nextCaption !== caption) break;
    caption ||= nextCaption;
    run.push(next);
  }
  return run;
}

/** The run that the message at `index` stands in. A chat fills its albums in order, from their sender's first message on. */
export function findAlbumRun(source: AlbumSource, index: number): AlbumRun | null {
  let next = index;
  while (isSameAlbumGroup(source.msgs[next - 1], source.msgs[next])) next -= 1;
  for (;;) {
    const run = collectAlbumRun(source, next);
    next += run?.length ?? 1;
    if (next > index) return run;
  }
}

export function lastAlbumItem(run: AlbumRun): AlbumRunItem {
  return run.at(-1) ?? run[0];
}

export function albumSelectionState(items: readonly Pick<AlbumRunItem, "msg">[], selectedKeys: ReadonlySet<string>) {
  const keys = items.map(({ msg }) => messageSelectionKey(msg)).filter((key) => key !== null);
  const count = keys.filter((key) => selectedKeys.has(key)).length;
  const anySelected = count > 0;
  return {
    anySelected,
    allSelected: anySelected && count === keys.length,
    partial: anySelected && count < keys.length,
  };
}
