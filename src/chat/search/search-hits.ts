/*
 * Finds which messages answer the query and handles the position within the hits. One scan yields
 * the index and flags of each match; the counts per filter and the filtered list of indexes are
 * both drawn from it. Positions count within the hits, while the hits themselves are indexes into
 * the messages.
 */
import { foldForSearch } from "../../core/format/search-fold";
import { type ChatSearchCounts, type ChatSearchFilter, emptyChatSearchCounts } from "../../core/model/chat-view";
import { clamp } from "../../core/numbers";
import { memoizeLast } from "../../core/same-inputs";
import { type ChatSearchQuery, normalizeSearchText, parseChatSearchQuery } from "./search-query";
import type { SearchableMessage } from "./searchable-messages";

/** The query is expected in its normalised form. */
function matchSearchableMessage(message: SearchableMessage, { text, from, hashtags }: ChatSearchQuery): boolean {
  // An empty criterion passes, and the ones given must all hold. Hashtags are looked for in the
  // message text alone, so an attachment named "#work.pdf" does not answer "#work".
  return (
    (!text || normalizeSearchText(`${message.text} ${message.attachmentName ?? ""}`).includes(text)) &&
    (!from || normalizeSearchText(message.senderTokens).includes(from)) &&
    hashtags.every((tag) => foldForSearch(message.text).includes(`#${tag}`))
  );
}

/** Asked at every redraw of an open search, so the chat is scanned only when it or the query has changed. */
const findMatches = memoizeLast((messages: readonly SearchableMessage[], queryText: string) => {
  const query = parseChatSearchQuery(normalizeSearchText(queryText));
  // Without this a blank query would match every message, since empty criteria pass.
  if (!query.text && !query.from && query.hashtags.length === 0) return [];
  return messages.flatMap((message, index) =>
    matchSearchableMessage(message, query) ? [{ index, flags: message.flags }] : [],
  );
});

export const countChatSearchHits = memoizeLast(
  (messages: readonly SearchableMessage[], queryText: string): ChatSearchCounts => {
    const matches = findMatches(messages, queryText);
    const counts = { ...emptyChatSearchCounts(), all: matches.length };
    // A message with two flags counts under both, and one without flags only under "all", so the
    // filters need not add up to it.
    for (const flag of matches.flatMap(({ flags }) => flags)) counts[flag] += 1;
    return counts;
  },
);

export const findChatSearchHits = memoizeLast(
  (messages: readonly SearchableMessage[], queryText: string, filter: ChatSearchFilter): number[] =>
    findMatches(messages, queryText)
      .filter(({ flags }) => filter === "all" || flags.includes(filter))
      .map(({ index }) => index),
);

/** A filter that would hide every match gives way to "all". */
export function normalizeChatSearchFilter(filter: ChatSearchFilter, counts: ChatSearchCounts): ChatSearchFilter {
  return counts[filter] > 0 ? filter : "all";
}

export function clampChatSearchPos(hits: readonly number[], position: number): number {
  return Number.isFinite(position) ? clamp(Math.trunc(position), 0, hits.length - 1) : 0;
}

/** Wraps around both ends. */
export function stepChatSearchPos(hits: readonly number[], position: number, step: 1 | -1): number {
  // Adding the length keeps the left side of % from going negative: with 4 hits, 0 - 1 + 4 gives
  // 3, and 3 + 1 + 4 gives 0. An empty list returns early, as % 0 is NaN.
  return hits.length === 0 ? 0 : (clampChatSearchPos(hits, position) + step + hits.length) % hits.length;
}
