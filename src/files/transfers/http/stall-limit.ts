// A browser waits for ever on a server that stays connected and says nothing, and the transfer holds its slot meanwhile.

/** For an answer to begin, and between two blocks of its body. */
const SILENCE_LIMIT_MS = 30_000;
const STALLED = "stalled";

export const isStall = (error: unknown) => error instanceof TypeError && error.message === STALLED;

/** Fails as a lost connection does, with a TypeError, when the work takes longer than the limit. */
export function unlessStalled<Value>(work: Promise<Value>, limitMs = SILENCE_LIMIT_MS): Promise<Value> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new TypeError(STALLED)), limitMs);
    void work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** A `fetch` that is called off when its answer does not begin in time. */
export async function fetchUnlessStalled(url: string, init: RequestInit, limitMs?: number): Promise<Response> {
  const request = new AbortController();
  init.signal?.addEventListener("abort", () => request.abort());
  try {
    return await unlessStalled(fetch(url, { ...init, signal: request.signal }), limitMs);
  } catch (error) {
    request.abort();
    throw error;
  }
}
