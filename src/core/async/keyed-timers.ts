/** At most one timer per key. A key is held from `start` until its timer fires or is stopped. */
export function createKeyedTimers(delayMs: number) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();

  /** Answers whether the key was held. */
  function stop(key: string): boolean {
    clearTimeout(timers.get(key));
    return timers.delete(key);
  }

  function start(key: string, onExpiry?: () => void): void {
    stop(key);
    const expire = () => {
      timers.delete(key);
      onExpiry?.();
    };
    timers.set(key, setTimeout(expire, delayMs));
  }

  function stopAll(): void {
    for (const key of timers.keys()) stop(key);
  }

  return { start, stop, stopAll, has: (key: string) => timers.has(key), count: () => timers.size };
}
