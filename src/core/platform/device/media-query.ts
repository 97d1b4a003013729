/** False where the web view has no media queries or refuses this one. */
export function matchesMedia(query: string): boolean {
  try {
    return window.matchMedia(query).matches;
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
