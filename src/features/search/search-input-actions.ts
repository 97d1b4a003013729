import { createDebouncer } from "../../core/async/debounce";
import { parseDirectorySearchQuery } from "../../core/format/input/directory-query";
import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../core/model/state/account/online";
import type { Store } from "../../core/store";

const TYPING_PAUSE_MS = 180;

interface SearchInputOptions {
  store: Store;
  send: Send;
  markUserActivity: () => void;
}

function canSearch(state: AppState): boolean {
  return isSignedInAndConnected(state) && state.page === "search";
}

/** Asks the server's directory for what is typed on the search page. */
export function createSearchInputActionsFeature({ store, send, markUserActivity }: SearchInputOptions) {
  /** The query that the results on show, or on their way, belong to. */
  let lastQuery: string | null = null;

  /** Clears the results and, given a query, asks for new ones. */
  function search(query: string | undefined): void {
    store.set({ searchResults: [] });
    lastQuery = query && send({ type: "search", query }) ? query : null;
  }

  const typedSearch = createDebouncer(() => {
    const query = parseDirectorySearchQuery(store.get().searchQuery)?.query;
    if (query && query !== lastQuery && canSearch(store.get())) search(query);
  }, TYPING_PAUSE_MS);

  function storeText(searchQuery: string): void {
    markUserActivity();
    typedSearch.cancel();
    store.set({ searchQuery });
  }

  function onSearchQueryChange(text: string): void {
    if (text === store.get().searchQuery) return;
    storeText(text);
    if (!canSearch(store.get())) return;
    if (parseDirectorySearchQuery(text)) typedSearch.schedule();
    else search(undefined);
  }

  function onSearchSubmit(text: string): void {
    storeText(text.trim());
    search(parseDirectorySearchQuery(text)?.query);
  }

  return { onSearchQueryChange, onSearchSubmit };
}
