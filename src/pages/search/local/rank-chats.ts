/*
 * Picks the chats that a query names and orders them. The query is prepared once, in each reading
 * that `tokenSetsOf` gives; then `matches` alone decides who is listed and `scoreOf` only sets the
 * order.
 */
import { compareNames } from "../../../core/format/collation";
import { digitsOf } from "../../../core/format/input/id-digits";
import { formatHandle } from "../../../core/format/labels";
import type { SearchLabel } from "./search-labels";
import {
  containsAllTokens,
  normalizeSearchText,
  searchFieldScore,
  searchHaystack,
  tokenizeSearchText,
  tokenSetsOf,
} from "./search-text";

const DIGITS_PREFIX_BONUS = 70;
const DIGITS_INSIDE_BONUS = 30;
const SEVERAL_WORDS_BONUS = 10;

/** A contact, a group or a board that the query names. */
export interface ChatHit extends SearchLabel {
  score: number;
}

/**
 * The check for empty digits matters: `indexOf("")` is 0, which would give each id the prefix
 * bonus. For "123", 123-456-789 earns 70 and 701-230-000 earns 30.
 */
function digitBonus(id: string, typedDigits: string): number {
  const position = typedDigits ? digitsOf(id).indexOf(typedDigits) : -1;
  if (position < 0) return 0;
  return position === 0 ? DIGITS_PREFIX_BONUS : DIGITS_INSIDE_BONUS;
}

/** The chats that match the text, best first. */
export function rankChats(chats: readonly SearchLabel[], text: string): ChatHit[] {
  const tokenSets = tokenSetsOf(text);
  const forms = tokenSets.map((tokens) => tokens.join(" "));
  const typedDigits = digitsOf(text);
  // The same for each chat in one query, so it raises scores without changing their order.
  const wordsBonus = tokenizeSearchText(text).length > 1 ? SEVERAL_WORDS_BONUS : 0;

  function matches({ name, handle, target: { id } }: SearchLabel): boolean {
    const haystack = searchHaystack([name, formatHandle(handle), id, digitsOf(id)]);
    return tokenSets.some((tokens) => containsAllTokens(haystack, tokens)) || digitBonus(id, typedDigits) > 0;
  }

  function bestScore(field: string): number {
    const normalized = normalizeSearchText(field);
    // The 0 keeps the maximum finite when there are no forms.
    return Math.max(0, ...forms.map((form) => searchFieldScore(normalized, form)));
  }

  function scoreOf({ name, handle, target }: SearchLabel): number {
    return bestScore(name) + bestScore(handle) + digitBonus(target.id, typedDigits) + wordsBonus;
  }

  // Equal scores fall back to the order of titles.
  return chats
    .filter(matches)
    .map((chat) => ({ ...chat, score: scoreOf(chat) }))
    .sort((a, b) => b.score - a.score || compareNames(a.title, b.title));
}
