import { memoizeLast } from "../../same-inputs";

/** A list stays current by itself. Every redraw asks a dozen times, and a new list would parse its query again. */
const keepingLists = memoizeLast((createList: typeof matchMedia) => {
  const lists = new Map<string, MediaQueryList>();
  return (query: string) => {
    const list = lists.get(query) ?? createList(query);
    lists.set(query, list);
    return list;
  };
});

/** False where the web view has no media queries or refuses this one. */
export function matchesMedia(query: string): boolean {
  try {
    return keepingLists(window.matchMedia)(query).matches;
  } catch {
    return false;
  }
}

export function listenMediaQueryChange(query: string, listener: () => void, options?: AddEventListenerOptions): void {
  try {
    window.matchMedia(query).addEventListener("change", listener, options);
  } catch {
    // Without media query events the first answer stands.
  }
}

export function hasCoarsePointer(): boolean {
  return matchesMedia("(pointer: coarse)") || matchesMedia("(any-pointer: coarse)");
}

export function prefersReducedMotion(): boolean {
  return matchesMedia("(prefers-reduced-motion: reduce)");
}
