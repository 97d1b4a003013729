/** The work's result, or null when it fails or the time passes first. The work itself is not stopped. */
export function resultWithin<Value>(work: Promise<Value>, limitMs: number): Promise<Value | null> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(null), limitMs);
    void work.then(resolve, () => resolve(null)).finally(() => clearTimeout(timer));
  });
}
