/** The map with one entry set, or removed when the value is undefined; the same map when it was so already. */
export function withEntry<Value>(
  map: Record<string, Value>,
  key: string,
  value: NoInfer<Value> | undefined,
): Record<string, Value> {
  if (value === undefined) return withoutEntry(map, key);
  return map[key] === value ? map : { ...map, [key]: value };
}

/** The same map when the key was absent. */
export function withoutEntry<Value>(map: Record<string, Value>, key: string): Record<string, Value> {
  if (!Object.hasOwn(map, key)) return map;
  const { [key]: _removed, ...rest } = map;
  return rest;
}

/** `withEntry` for several entries at once. */
export function withEntries<Value>(
  map: Record<string, Value>,
  entries: readonly (readonly [string, NoInfer<Value> | undefined])[],
): Record<string, Value> {
  const changes = entries.filter(([key, value]) => map[key] !== value);
  if (changes.length === 0) return map;
  const next = { ...map };
  for (const [key, value] of changes) {
    if (value === undefined) delete next[key];
    else next[key] = value;
  }
  return next;
}

/** Whether two flat records of one type hold the same values. */
export function hasSameFields<Flat extends object>(a: Flat, b: Flat): boolean {
  for (const field in a) if (a[field] !== b[field]) return false;
  return true;
}

/** Whether the two would be stored as the same text. */
export function hasSameJson(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
