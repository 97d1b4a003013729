import { createDebouncer } from "../../core/async/debounce";
import { parseDirectorySearchQuery } from "../../core/format/input/directory-query";
import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";

const TYPING_PAUSE_MS = 180;

interface SearchInputOptions {
  store: Store;
  send: Send;
  markUserInput: () => void;
}

const queryOf = (text: string) => parseDirectorySearchQuery(text)?.query;

function canSearch(state: AppState): boolean {
  return state.authed && state.page === "search";
}

/** Asks the server's directory for what is typed on the search page. */
export function createSearchInputActionsFeature({ store, send, markUserInput }: SearchInputOptions) {
  /** The query that the results on show, or on their way, belong to. */
  let lastQuery: string | null = null;

  /** Clears the results and, given a query, asks for new ones. */
  function search(query: string | undefined): void {
    store.set({ searchResults: [] });
    lastQuery = query && send({ type: "search", query }) ? query : null;
  }

  const typedSearch = createDebouncer(() => {
    const query = queryOf(store.get().searchQuery);
    if (query && query !== lastQuery && canSearch(store.get())) search(query);
  }, TYPING_PAUSE_MS);

  function storeText(searchQuery: string): void {
    markUserInput();
    typedSearch.cancel();
    store.set({ searchQuery });
  }

  function onSearchQueryChange(text: string): void {
    const { searchQuery, searchResults } = store.get();
    if (text === searchQuery) return;
    // An answer is dropped when it finds another query in the field, and a sign-out drops the results too.
    if (searchResults.length === 0 && queryOf(searchQuery) !== lastQuery) lastQuery = null;
    storeText(text);
    if (!canSearch(store.get())) return;
    if (queryOf(text)) typedSearch.schedule();
    else search(undefined);
  }

  function onSearchSubmit(text: string): void {
    storeText(text.trim());
    search(queryOf(text));
  }

  return { onSearchQueryChange, onSearchSubmit };
}
