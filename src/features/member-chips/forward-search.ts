import { createDebouncer } from "../../core/async/debounce";
import { fieldValue } from "../../core/dom/fields/field-value";
import { parseDirectorySearchQuery } from "../../core/format/input/directory-query";
import type { UserSearchResult } from "../../core/model/directory";
import type { Store } from "../../core/store";
import { dispatchForwardSearch, FORWARD_SEARCH_ID } from "./search-events";

const FORWARD_SEARCH_DEBOUNCE_MS = 180;
const FORWARD_SEARCH_NO_ANSWER_MS = 2500;
const FORWARD_SEARCH_ACCEPT_MS = 10_000;

/** Looks up in the directory what is typed into the forward picker, and reports through window events. */
export function createForwardSearch(store: Store, sendSearch: (query: string) => void) {
  let lastInput: HTMLElement | null = null;
  let sent: { query: string; acceptUntil: number } | null = null;
  const debounce = createDebouncer(search, FORWARD_SEARCH_DEBOUNCE_MS);
  const noAnswer = createDebouncer(reportNoAnswer, FORWARD_SEARCH_NO_ANSWER_MS);

  const isPickerOpen = () => store.get().modal?.kind === "forward_select";
  const typedQuery = () => parseDirectorySearchQuery(fieldValue(FORWARD_SEARCH_ID).trim());
  const awaitedQuery = () => (sent && isPickerOpen() && Date.now() <= sent.acceptUntil ? sent.query : null);

  function search(): void {
    const typed = typedQuery();
    if (!typed || sent || !isPickerOpen() || !store.get().authed) return;
    sent = { query: typed.query, acceptUntil: Date.now() + FORWARD_SEARCH_ACCEPT_MS };
    dispatchForwardSearch("tolvira:forward-search-loading", typed);
    noAnswer.schedule();
    sendSearch(typed.query);
  }

  function reportNoAnswer(): void {
    const query = awaitedQuery();
    if (query) dispatchForwardSearch("tolvira:forward-search-result", { query, results: [], timeout: true });
  }

  function handleForwardSearchInput({ target }: Event): void {
    if (!(target instanceof HTMLElement) || target.id !== FORWARD_SEARCH_ID || !isPickerOpen()) return;
    const typed = typedQuery();
    // The picker hides its rows whenever the query changes, so a query that comes back must be asked again.
    if (target !== lastInput || typed?.query !== sent?.query) {
      sent = null;
      noAnswer.cancel();
    }
    lastInput = target;
    if (typed) debounce.schedule();
    else dispatchForwardSearch("tolvira:forward-search-clear", null);
  }

  /** Takes the answer to the last query, even one that comes after it was reported missing. */
  function claimForwardSearchResult(query: string, results: readonly UserSearchResult[]): boolean {
    if (query !== awaitedQuery()) return false;
    noAnswer.cancel();
    dispatchForwardSearch("tolvira:forward-search-result", { query, results });
    return true;
  }

  return { handleForwardSearchInput, claimForwardSearchResult };
}
