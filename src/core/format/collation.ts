let collator: Intl.Collator | undefined;

/** Russian alphabetical order, whatever the case and accents. */
export function compareNames(a: string, b: string): number {
  collator ??= new Intl.Collator("ru", { sensitivity: "base" });
  return collator.compare(a, b);
}
