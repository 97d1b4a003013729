/** What is typed for a search and what it is compared with both take this form: nearly everybody types "е" for "ё". */
export function foldForSearch(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}

let collator: Intl.Collator | undefined;

/** Russian alphabetical order, whatever the case and accents. */
export function compareNames(a: string, b: string): number {
  collator ??= new Intl.Collator("ru", { sensitivity: "base" });
  return collator.compare(a, b);
}
