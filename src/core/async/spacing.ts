/** Lets one thing per key happen at most once in `gapMs`. */
export function createSpacing(gapMs: number) {
  const passedAt = new Map<string, number>();

  /** Answers whether it may happen now, and if so starts the next gap. */
  function pass(key: string): boolean {
    const now = performance.now();
    if (now - (passedAt.get(key) ?? -gapMs) < gapMs) return false;
    passedAt.set(key, now);
    return true;
  }

  return { pass, clear: (): void => passedAt.clear() };
}
