/**
 * What is typed for a search and what it is compared with both take this form: nearly everybody types "е" for "ё", and
 * Macs write "й" and "ё" in names of files as a letter and its sign.
 */
export function foldForSearch(text: string): string {
  return text.normalize().toLowerCase().replaceAll("ё", "е");
}
