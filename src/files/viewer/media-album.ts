/*
 * Works out which consecutive messages can be paged through from one photo or video. The run first
 * grows both ways while neighbours group together, is then cut where the caption changes, and is
 * last trimmed to twelve items. The indices hold only for the list that was passed in.
 */
import { isSameAlbumGroup } from "../../chat/lines/message-groups";
import { detectFileKind } from "../../core/format/files/file-kind";
import { captionOf } from "../../core/format/message-preview";
import { type ChatMessage, fileOf } from "../../core/model/message";

const VIEWER_ALBUM_MAX_ITEMS = 12;

interface MediaAlbum {
  kind: "album" | "single";
  /** Ascending. */
  indices: number[];
  prevIdx: number | null;
  nextIdx: number | null;
}

export function mediaKindOfMessage(message: ChatMessage | undefined): "image" | "video" | null {
  const file = message?.kind === "sys" ? undefined : fileOf(message);
  const kind = file && detectFileKind(file.name, file.mime);
  return kind === "image" || kind === "video" ? kind : null;
}

/** The run of photos and videos around a message, under one caption at most, as in the chat; null for anything else. */
export function resolveMediaAlbum(messages: readonly ChatMessage[], index: number): MediaAlbum | null {
  const isMedia = (at: number) => mediaKindOfMessage(messages[at]) !== null;
  const joinsPrevious = (at: number) =>
    isMedia(at - 1) && isMedia(at) && isSameAlbumGroup(messages[at - 1], messages[at]);
  if (!isMedia(index)) return null;

  let [first, last] = [index, index];
  while (joinsPrevious(first)) first--;
  while (joinsPrevious(last + 1)) last++;
  let caption = "";
  for (let at = first; at <= last; at++) {
    const message = messages[at];
    // A photo without a caption inherits the one before it, so only a different, non-empty caption
    // splits the run. For "Вид", none, "Лес", none, index 0 ends the album at 1, while index 3
    // starts it at 2.
    const current = (message && captionOf(message)) || caption;
    // A second caption begins another album.
    if (caption && current !== caption) {
      if (at <= index) first = at;
      else last = at - 1;
    }
    caption = current;
  }
  // first must be settled before last, which is counted from it.
  first = Math.max(first, index - VIEWER_ALBUM_MAX_ITEMS + 1);
  last = Math.min(last, first + VIEWER_ALBUM_MAX_ITEMS - 1);
  const count = last - first + 1;
  return {
    kind: count > 1 ? "album" : "single",
    indices: Array.from({ length: count }, (_, offset) => first + offset),
    prevIdx: index > first ? index - 1 : null,
    nextIdx: index < last ? index + 1 : null,
  };
}
