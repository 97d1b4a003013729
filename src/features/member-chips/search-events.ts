/*
 * Carries the forward search's progress across the window as custom events, so that sender and
 * listener need no reference to each other. One map ties an event name to the shape of its detail,
 * and both functions take their types from that map.
 */
import type { DirectorySearchQuery } from "../../core/format/input/directory-query";
import type { UserSearchResult } from "../../core/model/directory";

export const FORWARD_SEARCH_ID = "forward-search";

export interface ForwardSearchResult {
  query: string;
  results: readonly UserSearchResult[];
  /** Set when the server did not answer in time. */
  timeout?: true;
}

/** How the directory search tells the forward picker of its progress. */
interface ForwardSearchDetails {
  "tolvira:forward-search-loading": DirectorySearchQuery;
  "tolvira:forward-search-result": ForwardSearchResult;
  "tolvira:forward-search-clear": null;
}

type EventName = keyof ForwardSearchDetails;

export function dispatchForwardSearch<Name extends EventName>(name: Name, detail: ForwardSearchDetails[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

export function onForwardSearch<Name extends EventName>(
  name: Name,
  listener: (detail: ForwardSearchDetails[Name]) => void,
  signal: AbortSignal,
): void {
  // A plain Event under the same name has no detail and is passed over. Aborting the signal
  // removes the listener.
  window.addEventListener(name, (event) => event instanceof CustomEvent && listener(event.detail), { signal });
}
