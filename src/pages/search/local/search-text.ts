import { convertKeyboardLayout } from "../../../core/format/input/keyboard-layout";
import { foldForSearch } from "../../../core/format/search-fold";

const FIELD_SCORES = { equal: 140, prefix: 90, substring: 40 };

/** The words folded, one blank apart. Stricter than the in-chat search: punctuation goes too. */
export function normalizeSearchText(text: string): string {
  return foldForSearch(text)
    .replace(/[^a-z0-9а-я_@]+/g, " ")
    .trim();
}

export function tokenizeSearchText(text: string): string[] {
  return normalizeSearchText(text).split(" ").filter(Boolean);
}

export function searchHaystack(fields: readonly string[]): string {
  return normalizeSearchText(fields.join(" "));
}

export function containsAllTokens(haystack: string, tokens: readonly string[]): boolean {
  return tokens.length > 0 && tokens.every((token) => haystack.includes(token));
}

/**
 * Finds any of the tokens in a text that was never normalised, which spares a keystroke the copying of every
 * loaded message. A token has neither blanks nor punctuation, so the answer is the same and nothing needs escaping. What
 * was copied on a Mac can have "ё" and "й" as a letter and its sign.
 */
export function tokenPattern(...tokens: string[]): RegExp {
  const source = tokens.join("|").replaceAll("е", "[её]\u0308?").replaceAll("й", "(?:й|и\u0306)");
  return new RegExp(source, "i");
}

/** The typed words as they stand in the text, one after the other; null when they don't. */
export function findPhrase(text: string, typed: string): string | null {
  for (const tokens of tokenSetsOf(typed)) {
    const phrase = new RegExp(tokens.map((token) => tokenPattern(token).source).join("[^a-z0-9а-яё_@]*"), "i");
    const found = phrase.exec(text)?.[0];
    if (found) return found;
  }
  return null;
}

/** Both sides are normalised. */
export function searchFieldScore(field: string, form: string): number {
  if (!form || !field.includes(form)) return 0;
  if (field === form) return FIELD_SCORES.equal;
  return field.startsWith(form) ? FIELD_SCORES.prefix : FIELD_SCORES.substring;
}

/** The typed words, and what the same keys give in the other keyboard layout, each as its tokens. */
export function tokenSetsOf(text: string): string[][] {
  const readings = new Set([text, convertKeyboardLayout(text, "ruToEn"), convertKeyboardLayout(text, "enToRu")]);
  return [...readings].map(tokenizeSearchText).filter((tokens) => tokens.length > 0);
}
