/** Lets one thing per key happen at most once in `gapMs`. */
export function createSpacing(gapMs: number) {
  const passedAt = new Map<string, number>();

  /** Answers whether it may happen now, and if so starts the next gap. `ownGapMs` holds for this call alone. */
  function pass(key: string, ownGapMs = gapMs): boolean {
    const now = performance.now();
    if (now - (passedAt.get(key) ?? Number.NEGATIVE_INFINITY) < ownGapMs) return false;
    passedAt.set(key, now);
    return true;
  }

  return { pass, forget: (key: string) => void passedAt.delete(key), clear: () => passedAt.clear() };
}
