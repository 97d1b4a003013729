import { foldForSearch } from "../../core/format/search-fold";
import { EMOJI_CATEGORIES, EMOJI_KEYWORDS, type EmojiSection, POPULAR_EMOJI } from "./emoji-catalogue";

/** The recent emoji, or the popular ones while there are none, and then the catalogue. */
export function buildEmojiSections(recents: readonly string[]): readonly EmojiSection[] {
  const recent = {
    id: "recent",
    title: "Недавние",
    icon: "🕒",
    keywords: ["recent", "history", "недавн", "част"],
    items: recents.length > 0 ? recents : POPULAR_EMOJI,
  };
  return [recent, ...EMOJI_CATEGORIES];
}

/** Keeps a whole section when the query names it, otherwise the emoji that the query names or is. */
export function filterEmojiSections(sections: readonly EmojiSection[], rawQuery: string): readonly EmojiSection[] {
  const query = foldForSearch(rawQuery.trim());
  if (!query) return sections;
  const tokens = query.split(/\s+/);
  const matchesStems = (stems: readonly string[] = []) =>
    stems.some((stem) => tokens.some((token) => stem.includes(token)));
  const matchesEmoji = (emoji: string) => emoji.includes(query) || matchesStems(EMOJI_KEYWORDS.get(emoji));

  return sections
    .map((section) =>
      matchesStems(section.keywords) ? section : { ...section, items: section.items.filter(matchesEmoji) },
    )
    .filter(({ items }) => items.length > 0);
}
