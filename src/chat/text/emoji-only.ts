const EXTENDED_PICTOGRAPHIC_PATTERN = /\p{Extended_Pictographic}/u;
const PICTOGRAPHS_AND_JOINERS = /\s|\p{Extended_Pictographic}|\uFE0F|\u200D/gu;
/** The first of two such letters is a character of its own, and no emoji. */
const STARTS_WITH_WORD = /^[a-zа-яё]{2}/i;

let segmenter: Intl.Segmenter | undefined;

/** One at a time: segmenting is slow, and the first letter already settles the question. */
function* splitGraphemes(text: string): Generator<string> {
  if (typeof Intl.Segmenter !== "function") return yield* text;
  segmenter ??= new Intl.Segmenter();
  for (const { segment } of segmenter.segment(text)) yield segment;
}

export function isEmojiOnlyText(text: string): boolean {
  // Most texts start with a word or hold no emoji at all, and are spared the segmenting.
  if (STARTS_WITH_WORD.test(text) || !EXTENDED_PICTOGRAPHIC_PATTERN.test(text)) return false;
  for (const cluster of splitGraphemes(text)) {
    if (cluster.trim() && !EXTENDED_PICTOGRAPHIC_PATTERN.test(cluster)) return false;
  }
  return true;
}

/** The stricter test of system lines: a skin tone already makes it text. */
export function isPictographsOnly(text: string): boolean {
  return EXTENDED_PICTOGRAPHIC_PATTERN.test(text) && text.replace(PICTOGRAPHS_AND_JOINERS, "") === "";
}
