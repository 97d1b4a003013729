/** The one click to be swallowed: the one that ends the gesture which opened a menu on the target `key`. */
export interface ClickSuppression {
  key: string | null;
  /** Milliseconds since the epoch. */
  until: number;
}

export const NO_CLICK_SUPPRESSION: ClickSuppression = { key: null, until: 0 };

function targetKey(kind: string, id: string): string | null {
  const parts = [kind.trim(), id.trim()];
  return parts.every(Boolean) ? parts.join(":") : null;
}

export function armClickSuppression(record: ClickSuppression, kind: string, id: string, ms: number): ClickSuppression {
  const key = targetKey(kind, id);
  return key ? { key, until: Date.now() + ms } : record;
}

/** A click on the armed target uses the record up, even when it comes too late to be swallowed. */
export function consumeClickSuppression(record: ClickSuppression, kind: string, id: string) {
  if (!record.key || record.key !== targetKey(kind, id)) return { suppressed: false, state: record };
  return { suppressed: Date.now() <= record.until, state: NO_CLICK_SUPPRESSION };
}
