/** When something was last tried for each file, so that it is not tried too often. */
export function createAttemptLog() {
  const attemptedAt = new Map<string, number>();

  /** Answers whether an attempt may be made now, and counts it as made. */
  function claim(fileId: string, intervalMs: number): boolean {
    const now = performance.now();
    if (now - (attemptedAt.get(fileId) ?? Number.NEGATIVE_INFINITY) < intervalMs) return false;
    attemptedAt.set(fileId, now);
    return true;
  }

  return { claim, forget: (fileId: string) => void attemptedAt.delete(fileId), clear: () => attemptedAt.clear() };
}
