export function isIdDigitsText(text: string): boolean {
  return /^[\d\s-]*$/.test(text);
}

export function digitsOf(text: string): string {
  return text.replace(/\D/g, "");
}

/** "123456789" becomes "123-456-789". A text that is not a numeric id stays as it is. */
export function formatIdDigitGroups(text: string): string {
  return isIdDigitsText(text) ? digitsOf(text).replace(/\d{3}(?=\d)/g, "$&-") : text;
}

/** The position just behind the text's n-th digit, or its end when it has fewer. */
export function caretAfterDigits(text: string, count: number): number {
  if (count <= 0) return 0;
  const digit = [...text.matchAll(/\d/g)][count - 1];
  return digit ? digit.index + 1 : text.length;
}
