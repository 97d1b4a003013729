const EXTENDED_PICTOGRAPHIC_PATTERN = /\p{Extended_Pictographic}/u;
const PICTOGRAPHS_AND_JOINERS = /\s|\p{Extended_Pictographic}|\uFE0F|\u200D/gu;

let segmenter: Intl.Segmenter | undefined;

function splitGraphemes(text: string): string[] {
  if (typeof Intl.Segmenter !== "function") return [...text];
  segmenter ??= new Intl.Segmenter();
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}

export function isEmojiOnlyText(text: string): boolean {
  // Most texts hold no emoji at all and are spared the segmenting.
  if (!EXTENDED_PICTOGRAPHIC_PATTERN.test(text)) return false;
  return splitGraphemes(text).every((cluster) => !cluster.trim() || EXTENDED_PICTOGRAPHIC_PATTERN.test(cluster));
}

/** The stricter test of system lines: a skin tone already makes it text. */
export function isPictographsOnly(text: string): boolean {
  return EXTENDED_PICTOGRAPHIC_PATTERN.test(text) && text.replace(PICTOGRAPHS_AND_JOINERS, "") === "";
}
