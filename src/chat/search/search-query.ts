// The query language of the in-chat search and of the search page: words, "from:name" and "#tag".

import { fileExtension, lowerCaseMime } from "../../core/format/files/file-kind";
import { collapseWhitespace } from "../../core/format/message-preview";
import { foldForSearch } from "../../core/format/search-fold";

const SENDER_WORD = /^(?:from|от):(.+)$/i;
const HASHTAG_WORD = /^#([a-z0-9_а-яё-]{1,64})$/i;
const VOICE_EXTENSIONS = ["opus", "ogg", "oga"];

export interface ChatSearchQuery {
  text: string;
  from: string;
  /** In lower case, without the "#". */
  hashtags: string[];
}

export function parseChatSearchQuery(raw: string): ChatSearchQuery {
  const words: string[] = [];
  const hashtags = new Set<string>();
  let from = "";
  for (const word of raw.trim().split(/\s+/)) {
    const sender = SENDER_WORD.exec(word)?.[1];
    const tag = HASHTAG_WORD.exec(word)?.[1];
    if (sender && !from) from = sender;
    else if (tag) hashtags.add(tag.toLowerCase());
    else words.push(word);
  }
  return { text: words.join(" "), from, hashtags: [...hashtags] };
}

export function formatChatSearchQuery({ text, from, hashtags }: ChatSearchQuery): string {
  const parts = [text, from && `from:${from}`, ...hashtags.map((tag) => `#${tag}`)];
  return parts.filter(Boolean).join(" ").trim();
}

export function normalizeSearchText(text: string): string {
  return foldForSearch(collapseWhitespace(text));
}

/** A year that is being typed comes as "0002-03-05" after its first digit. */
const FIRST_WHOLE_YEAR = 1000;

/** The local day named by "year-month-day", in seconds like message times. */
export function parseSearchDateRange(text: string): { start: number; end: number } | null {
  const [year, month, day] = text.split("-").map((part) => Number.parseInt(part, 10));
  if (!year || !month || !day || year < FIRST_WHOLE_YEAR) return null;
  const midnightOf = (date: number) => new Date(year, month - 1, date).getTime() / 1000;
  return { start: midnightOf(day), end: midnightOf(day + 1) };
}

/** Which filter an audio file belongs to: recorders write Opus, music comes in other formats. */
export function audioSearchFlag(name: string, mime: string | null | undefined): "voice" | "music" {
  const isVoice = /opus|ogg/.test(lowerCaseMime(mime)) || VOICE_EXTENSIONS.includes(fileExtension(name.toLowerCase()));
  return isVoice ? "voice" : "music";
}
