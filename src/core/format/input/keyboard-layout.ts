/** The same keys of the two layouts, in the same order. */
const RUSSIAN_KEYS = "йцукенгшщзхъфывапролджэячсмитьбюё";
const LATIN_KEYS = "qwertyuiop[]asdfghjkl;'zxcvbnm,.`";

const TABLES = {
  ruToEn: buildTable(RUSSIAN_KEYS, LATIN_KEYS),
  enToRu: buildTable(LATIN_KEYS, RUSSIAN_KEYS),
};

/** What the same key presses would have typed in the other layout. */
export function convertKeyboardLayout(text: string, direction: keyof typeof TABLES): string {
  return Array.from(text, (char) => TABLES[direction].get(char) ?? char).join("");
}

function buildTable(from: string, to: string): Map<string, string> {
  const lowerCase = Array.from(from, (key, index) => [key, to.charAt(index)] as const);
  const upperCase = lowerCase.map(([key, value]) => [key.toUpperCase(), value.toUpperCase()] as const);
  // Punctuation is its own upper case; the later, lower-case entry wins.
  return new Map([...upperCase, ...lowerCase]);
}
