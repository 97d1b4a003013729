/** What is typed for a search and what it is compared with both take this form: nearly everybody types "е" for "ё". */
export function foldForSearch(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}
