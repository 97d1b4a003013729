import { isSameMessageGroup } from "../../chat/lines/message-groups";
import { detectFileKind } from "../../core/format/files/file-kind";
import { captionFromText } from "../../core/format/message-preview";
import type { ChatMessage } from "../../core/model/message";
import { fileOf } from "../transfers/known-file";

const VIEWER_ALBUM_MAX_ITEMS = 12;
const VIEWER_ALBUM_MAX_GAP_SECONDS = 121;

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
  const opened = messages[index];
  if (!opened || !mediaKindOfMessage(opened)) return null;
  let caption = captionFromText(opened.text);

  /** Whether the message at `at` continues the run whose end lies beside it. */
  function joins(at: number, end: number): boolean {
    const message = messages[at];
    const [earlier, later] = [messages[Math.min(at, end)], messages[Math.max(at, end)]];
    if (!message || !earlier || !later || !mediaKindOfMessage(message)) return false;
    const own = captionFromText(message.text);
    if (own && caption && own !== caption) return false;
    if (!isSameMessageGroup(earlier, later, VIEWER_ALBUM_MAX_GAP_SECONDS)) return false;
    caption ||= own;
    return true;
  }

  let [first, last] = [index, index];
  const count = () => last - first + 1;
  while (count() < VIEWER_ALBUM_MAX_ITEMS && joins(first - 1, first)) first--;
  while (count() < VIEWER_ALBUM_MAX_ITEMS && joins(last + 1, last)) last++;
  return {
    kind: count() > 1 ? "album" : "single",
    indices: Array.from({ length: count() }, (_, offset) => first + offset),
    prevIdx: index > first ? index - 1 : null,
    nextIdx: index < last ? index + 1 : null,
  };
}
