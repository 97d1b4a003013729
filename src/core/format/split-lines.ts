/** Slides end a line by U+000B, and Apple's notes by U+2028. Browsers draw neither as a break. */
export function splitLines(text: string): string[] {
  return text.split(/\r\n?|[\n\v\u2028\u2029]/);
}
