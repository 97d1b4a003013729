export function isPageHidden(): boolean {
  return document.visibilityState !== "visible";
}

export function hasBroadcastChannel(): boolean {
  return typeof BroadcastChannel === "function";
}

/** Locks are missing in older web views and on every page that is not a secure context. */
export function hasWebLocks(): boolean {
  return typeof navigator.locks?.request === "function";
}
