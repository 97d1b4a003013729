import { focusElement } from "../../core/dom/focus";
import { buildPage } from "../../core/layout/page-frame";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState } from "../../core/model/app-state";
import { createChangeDetector } from "../../core/same-inputs";
import { createLocalSearch } from "./local/local-search";
import { createSearchControls } from "./search-controls";
import { buildQueryForm } from "./search-fields";
import type { SearchPageOptions } from "./search-options";
import { createSearchResults } from "./search-results";
import { DRAWN_FIELDS, type SearchState } from "./search-state";

/** One field for people, rooms and messages: what the client holds is found at once, the server's answer follows. */
export function createSearchPage(options: SearchPageOptions): PageHandle {
  /** Set by the first update, before anything on the page can be used. */
  let state: SearchState;
  const runLocalSearch = createLocalSearch();
  const hasChanged = createChangeDetector();
  const form = buildQueryForm(options);
  const controls = createSearchControls(renderSearchPage);
  const results = createSearchResults(options, { getState: () => state, redraw: renderSearchPage });
  const root = buildPage({ classes: "page-search", title: "Поиск", hint: "Enter — искать | Esc — назад" }, [
    form.root,
    ...controls.rows,
    ...results.rows,
  ]);

  function renderSearchPage(): void {
    if (!state.searchQuery.trim()) {
      controls.clear();
      results.clear(controls.scope());
      return;
    }
    const local = runLocalSearch(state, controls.scope().day);
    controls.draw(local, state);
    results.draw(state, local, controls.scope());
  }

  function update(next: AppState): void {
    state = next;
    // Adding the same listener again does nothing, and it idles while another page has the scroller.
    root.closest(".chat-host")?.addEventListener("scroll", results.followScroll, { passive: true });
    const { field } = form;
    if (document.activeElement !== field && field.value !== next.searchQuery) field.value = next.searchQuery;
    if (hasChanged(...DRAWN_FIELDS.map((name) => next[name]))) renderSearchPage();
    // A page that comes back stands at its top again, and no scroll event need say so.
    results.followScroll();
  }

  return { root, update, focus: () => focusElement(form.field, { select: true }) };
}
