import { type ChatSearchQuery, parseSearchDateRange } from "../../../chat/search/search-query";
import { historyHitFlags, type SearchHitFlags } from "../../../chat/search/searchable-messages";
import { joinDetails } from "../../../core/format/details";
import { digitsOf } from "../../../core/format/input/id-digits";
import { formatHandle } from "../../../core/format/labels";
import { captionFromText, truncatePreviewText } from "../../../core/format/message-preview";
import { foldForSearch } from "../../../core/format/search-fold";
import { type ByChat, type ChatTarget, chatAddressForKey } from "../../../core/model/chat-target";
import { type ChatMessage, fileOf } from "../../../core/model/message";
import type { SearchLabel, SearchLabels } from "./search-labels";
import { findPhrase, normalizeSearchText, searchHaystack, tokenPattern, tokenSetsOf } from "./search-text";

const SEARCH_SCAN_PER_CHAT = 400;
const SEARCH_HITS_PER_CHAT = 4;
const SNIPPET_LENGTH = 140;

/** A found message. It carries no list index: the next deletion or older page would make that another message's. */
export interface SearchHit {
  target: ChatTarget;
  message: ChatMessage;
  title: string;
  sub: string;
  flags: SearchHitFlags;
}

type MessageTest = (message: ChatMessage) => boolean;

function fileNameOf(message: ChatMessage): string {
  return fileOf(message)?.name ?? "";
}

function searchedTextOf(message: ChatMessage): string {
  const fileName = fileNameOf(message);
  return fileName ? `${message.text} ${fileName}` : message.text;
}

/**
 * The typed words in the form in which the message has them: without the dashes of an id, say, or in the other
 * keyboard layout. The search inside a chat looks for a text as it is, and would not find what was typed.
 */
export function wordsAsFound(message: ChatMessage, typed: string): string {
  const found = findPhrase(searchedTextOf(message), typed);
  return found && foldForSearch(found) !== foldForSearch(typed) ? found : typed;
}

function wordsTest(tokenSets: readonly string[][]): MessageTest {
  const patternSets = tokenSets.map((tokens) => tokens.map((token) => tokenPattern(token)));
  // One pass rules out most messages in both keyboard layouts at once.
  const anyFirstWord = tokenPattern(...tokenSets.flatMap((tokens) => tokens.slice(0, 1)));
  return (message) => {
    const text = searchedTextOf(message);
    return anyFirstWord.test(text) && patternSets.some((patterns) => patterns.every((pattern) => pattern.test(text)));
  };
}

function senderMatchesFromFilter({ target: { id }, title, handle }: SearchLabel, filter: string): boolean {
  if (!filter) return true;
  if (searchHaystack([id, title, handle, formatHandle(handle)]).includes(filter)) return true;
  const digits = digitsOf(filter);
  return digits !== "" && digitsOf(id).includes(digits);
}

function senderTest(fromFilter: string, { searchPeerLabel }: SearchLabels): MessageTest {
  const filter = normalizeSearchText(fromFilter);
  // Thousands of messages share a handful of senders.
  const verdicts = new Map<string, boolean>();
  return ({ from }) => {
    const known = verdicts.get(from);
    if (known !== undefined) return known;
    const verdict = senderMatchesFromFilter(searchPeerLabel(from), filter);
    verdicts.set(from, verdict);
    return verdict;
  };
}

function hasAllHashtags(text: string, hashtags: readonly string[]): boolean {
  return text.includes("#") && hashtags.every((tag) => foldForSearch(text).includes(`#${foldForSearch(tag)}`));
}

/** Null when the query asks nothing of a message: a day alone finds nothing. */
function messageTestFor({ text, from, hashtags }: ChatSearchQuery, day: string, labels: SearchLabels) {
  const tokenSets = tokenSetsOf(text);
  const tests: MessageTest[] = [];
  if (from) tests.push(senderTest(from, labels));
  if (hashtags.length > 0) tests.push((message) => hasAllHashtags(message.text, hashtags));
  if (tokenSets.length > 0) tests.push(wordsTest(tokenSets));
  if (tests.length === 0) return null;

  const range = parseSearchDateRange(day);
  if (range) tests.unshift(({ ts }) => ts >= range.start && ts < range.end);
  // Chained once here: a loop with a callback would allocate for every message scanned.
  return tests.reduce((first, second) => (message) => first(message) && second(message));
}

function newestMatches(lines: readonly ChatMessage[], passes: MessageTest): ChatMessage[] {
  const found: ChatMessage[] = [];
  const oldest = Math.max(0, lines.length - SEARCH_SCAN_PER_CHAT);
  for (let index = lines.length - 1; index >= oldest && found.length < SEARCH_HITS_PER_CHAT; index--) {
    const line = lines[index];
    if (line && passes(line)) found.push(line);
  }
  return found;
}

function searchSnippet(message: ChatMessage): string {
  return truncatePreviewText(captionFromText(message.text) || fileNameOf(message), SNIPPET_LENGTH);
}

function toHit(message: ChatMessage, { target, title }: SearchLabel, { searchPeerLabel }: SearchLabels): SearchHit {
  const sender = target.kind !== "dm" && message.from && `От: ${searchPeerLabel(message.from).title}`;
  return { target, message, title, sub: joinDetails(sender, searchSnippet(message)), flags: historyHitFlags(message) };
}

/** The few newest matches of every loaded conversation, newest first. */
export function findHistoryHits(
  conversations: ByChat<ChatMessage[]>,
  query: ChatSearchQuery,
  day: string,
  labels: SearchLabels,
): SearchHit[] {
  const passes = messageTestFor(query, day, labels);
  if (!passes) return [];
  const hits = Object.entries(conversations).flatMap(([key, lines]) => {
    const address = chatAddressForKey(key);
    if (!address) return [];
    const chat =
      address.peer !== undefined ? labels.searchPeerLabel(address.peer) : labels.searchRoomLabel(address.room);
    return newestMatches(lines, passes).map((message) => toHit(message, chat, labels));
  });
  return hits.sort((a, b) => b.message.ts - a.message.ts);
}
