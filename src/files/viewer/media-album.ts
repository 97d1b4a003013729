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

function isMediaOnlyMessage(message: ChatMessage | undefined): message is ChatMessage {
  return message !== undefined && mediaKindOfMessage(message) !== null && !captionFromText(message.text);
}

/** The run of captionless photos and videos around a message; null when that is no photo or video. */
export function resolveMediaAlbum(messages: readonly ChatMessage[], index: number): MediaAlbum | null {
  if (!mediaKindOfMessage(messages[index])) return null;
  function joinsNext(at: number): boolean {
    const [earlier, later] = [messages[at], messages[at + 1]];
    if (!isMediaOnlyMessage(earlier) || !isMediaOnlyMessage(later)) return false;
    return isSameMessageGroup(earlier, later, VIEWER_ALBUM_MAX_GAP_SECONDS);
  }

  let [first, last] = [index, index];
  const count = () => last - first + 1;
  while (count() < VIEWER_ALBUM_MAX_ITEMS && joinsNext(first - 1)) first--;
  while (count() < VIEWER_ALBUM_MAX_ITEMS && joinsNext(last)) last++;
  return {
    kind: count() > 1 ? "album" : "single",
    indices: Array.from({ length: count() }, (_, offset) => first + offset),
    prevIdx: index > first ? index - 1 : null,
    nextIdx: index < last ? index + 1 : null,
  };
}
