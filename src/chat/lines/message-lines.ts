/*
 * Describes message and album lines as models for the line keeper, which decides whether to reuse
 * an element or call `build`. What shapes a bubble goes into `inputs`, and a change there rebuilds
 * the line; group place, search hits and the selection class go into `marks`, which are written
 * onto the finished element. Indexes belong to neither, since the keeper shifts them when older
 * messages arrive. Both kinds of line share the key, identity and mark helpers.
 */
import { type ChatMessage, messageSelectionKey } from "../../core/model/message";
import { mountAlbumLine } from "../album/album-mount";
import { albumSelectionState, lastAlbumItem } from "../album/album-run";
import type { AlbumLayoutOptions } from "../album/mosaic-geometry";
import { renderMessage } from "../bubble/message-bubble";
import { describePeople } from "../bubble/sender";
import { resolveAttachmentInfo } from "../media/attachment-info";
import { chatMediaSurface, sysMessageSurface } from "../surfaces";
import { contentInputs } from "./line-inputs";
import type { AlbumLineItem, LineWindow, MessageLineItem } from "./line-items";
import type { LineModel } from "./line-keeper";
import { applyGroupRole, type GroupPlace } from "./message-groups";

export interface MessageLineOptions extends LineWindow {
  /** Message keys; empty outside the selection mode. */
  selectedKeys: ReadonlySet<string>;
  /** Message indexes; empty without an active search. */
  searchHits: ReadonlySet<number>;
  activeHitIdx: number | null;
  albumLayout: AlbumLayoutOptions;
  timeZone: number;
}

/** The local id goes first because it outlives the server's acknowledgement. */
function lineKey({ localId, id, kind, ts }: ChatMessage): string | number {
  // An id of 0 counts as missing, so such a message falls through to a key made of kind and time,
  // such as `out:1200`.
  return localId ? `local:${localId}` : id || `${kind}:${ts}`;
}

/** Equals no other input: a line that waits for its surface is built anew each time. */
function rebuildWhile(pending: boolean): symbol | null {
  // Two `null`s compare as equal, so the line settles once its surface is no longer pending.
  return pending ? Symbol() : null;
}

function identify(line: HTMLElement, msgIdx: number, message: ChatMessage): HTMLElement {
  const key = messageSelectionKey(message);
  line.setAttribute("data-msg-idx", String(msgIdx));
  // Only a numeric id is written; a message without one is still found by its index and, if it has
  // one, its selection key.
  if (typeof message.id === "number") line.setAttribute("data-msg-id", String(message.id));
  if (key !== null) line.setAttribute("data-msg-key", key);
  return line;
}

function lineMarks(place: GroupPlace, indexes: readonly number[], selected: boolean, options: MessageLineOptions) {
  // An album passes the indexes of all its photos, so one hit among them marks the whole line.
  const hit = indexes.some((index) => options.searchHits.has(index));
  const activeHit = indexes.some((index) => index === options.activeHitIdx);
  return {
    inputs: [place.continues, place.tail, selected, hit, activeHit],
    // Runs on new and on kept elements alike, so each class is toggled both ways and not just
    // added.
    apply(line: HTMLElement): void {
      applyGroupRole(line, place);
      line.classList.toggle("msg-selected", selected);
      line.classList.toggle("msg-hit", hit);
      line.classList.toggle("msg-hit-active", activeHit);
    },
  };
}

export function describeMessageLine(item: MessageLineItem, options: MessageLineOptions): LineModel {
  const { msg, msgIdx } = item;
  const { state, mobileUi, boardUi, selectedKeys } = options;
  const info = resolveAttachmentInfo(state, msg, options);
  const content = { ...describePeople(state, msg), message: msg, info };
  const selectionMode = selectedKeys.size > 0;
  const selected = selectionMode && selectedKeys.has(messageSelectionKey(msg) ?? "");
  // A system message waits for its own surface; other messages wait for the media surface only if
  // they carry audio.
  const pending = msg.kind === "sys" ? sysMessageSurface.isPending() : info?.isAudio && chatMediaSurface.isPending();
  const look = { mobileUi, boardUi, selectionMode, selected };
  return {
    key: lineKey(msg),
    index: msgIdx,
    inputs: [...contentInputs(content), ...Object.values(look), options.timeZone, rebuildWhile(!!pending)],
    build: () => identify(renderMessage(content, { ...look, msgIdx }), msgIdx, msg),
    marks: lineMarks(item, [msgIdx], selected, options),
  };
}

export function describeAlbumLine(item: AlbumLineItem, options: MessageLineOptions): LineModel {
  const { items, startIdx, endIdx } = item;
  const { state, boardUi, selectedKeys, albumLayout } = options;
  // The bubble look takes `selected` from all photos being selected, while the class in the marks
  // needs just one.
  const { anySelected, allSelected: selected, partial } = albumSelectionState(items, selectedKeys);
  const selectionMode = selectedKeys.size > 0;
  const indexes = items.map(({ idx }) => idx);
  const people = describePeople(state, items[0].msg);
  const look = { boardUi, selectionMode, selected, partial };

  function build(): HTMLElement {
    const line = mountAlbumLine({ ...people, items, opts: { ...look, albumLayout } });
    // These become `data-msg-group-start` and `data-msg-group-end`, which the keeper shifts
    // together with `data-msg-idx`.
    line.dataset.msgGroupStart = String(startIdx);
    line.dataset.msgGroupEnd = String(endIdx);
    // The line carries the identity of its last photo, though its key and model index come from
    // the first. If 50 older messages arrive, an album at 3 to 5 moves by 50, and its attributes
    // read 53, 55 and 55.
    return identify(line, endIdx, lastAlbumItem(items).msg);
  }

  return {
    key: `album:${lineKey(items[0].msg)}`,
    index: startIdx,
    inputs: [
      ...items.flatMap(({ msg, info }) => contentInputs({ message: msg, info, ...people })),
      ...Object.values(albumLayout),
      ...Object.values(look),
      options.timeZone,
      rebuildWhile(chatMediaSurface.isPending()),
    ],
    build,
    marks: lineMarks(item, indexes, anySelected, options),
  };
}
