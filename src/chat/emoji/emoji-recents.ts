/*
 * Keeps a short list of recently used emoji in device storage. Remembering one reads the stored
 * list, moves the emoji to the front and writes the result back, so no copy is held here between
 * calls.
 */
import { deviceStorage } from "../../core/platform/storage";
import { asList, parseJson } from "../../core/readers";

const STORAGE_KEY = "tolvira:emoji_recents:v1";
const EMOJI_RECENTS_MAX = 24;
/** In UTF-16 code units; room for the longest joined sequence. */
const MAX_EMOJI_LENGTH = 16;

function isEmojiText(value: unknown): value is string {
  return typeof value === "string" && value !== "" && value.length <= MAX_EMOJI_LENGTH;
}

/** Newest first. */
export function loadEmojiRecents(): string[] {
  const stored = asList(parseJson(deviceStorage.get(STORAGE_KEY)));
  return stored.filter(isEmojiText).slice(0, EMOJI_RECENTS_MAX);
}

function saveEmojiRecents(recents: readonly string[]): void {
  deviceStorage.set(STORAGE_KEY, JSON.stringify(recents));
}

function pushRecentEmoji(recents: readonly string[], emoji: string): string[] {
  // The old entry is filtered out before the cut, so repeating an emoji reorders the list without
  // pushing another one out.
  return [emoji, ...recents.filter((other) => other !== emoji)].slice(0, EMOJI_RECENTS_MAX);
}

export function rememberEmoji(emoji: string): void {
  saveEmojiRecents(pushRecentEmoji(loadEmojiRecents(), emoji));
}
