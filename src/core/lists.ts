/** The list with the item at its end, or without it; the same list when it was so already. */
export function withMembership<Item>(list: Item[], item: Item, isMember: boolean): Item[] {
  if (list.includes(item) === isMember) return list;
  return isMember ? [...list, item] : list.filter((listed) => listed !== item);
}

/** Keeps the first item of each identity. */
export function uniqueBy<Item>(items: readonly Item[], identify: (item: Item) => string): Item[] {
  const seen = new Set<string>();
  return items.filter((item) => {
    const identity = identify(item);
    return !seen.has(identity) && seen.add(identity);
  });
}
