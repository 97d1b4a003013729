import { MINUTE_MS } from "../../core/units";

const MAX_KEPT = 12;
const STALE_MS = 2 * MINUTE_MS;

/** Local ids of calls given up before the server answered. A late "yes" to one must be ended, or it rings on. */
export function createAbandonedCreations() {
  const abandonedCallLocalIds = new Map<string, number>();

  function remember(localId: string): void {
    const now = Date.now();
    abandonedCallLocalIds.set(localId, now);
    if (abandonedCallLocalIds.size <= MAX_KEPT) return;
    // Oldest first: the stale ones go, then as many as it takes.
    for (const [id, abandonedAt] of abandonedCallLocalIds) {
      if (now - abandonedAt > STALE_MS || abandonedCallLocalIds.size > MAX_KEPT) abandonedCallLocalIds.delete(id);
    }
  }

  /** Answers whether the id was abandoned, and forgets it. */
  const take = (localId: string): boolean => abandonedCallLocalIds.delete(localId);

  return { remember, take };
}
