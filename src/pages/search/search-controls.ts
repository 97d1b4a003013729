import { buildElement } from "../../core/dom/build-element";
import { setHidden } from "../../core/dom/reconcile";
import type { ChatSearchFilter } from "../../core/model/chat-view";
import { createChangeDetector } from "../../core/same-inputs";
import type { LocalSearchResult } from "./local/local-search";
import { createDateRow } from "./search-fields";
import type { SearchState } from "./search-state";
import { historyFilters, type SearchTab, visibleTabs } from "./search-tabs";
import { type CountedTab, createTabRow } from "./tab-row";

/** How the user has narrowed the results. */
export interface SearchScope {
  tab: SearchTab;
  filter: ChatSearchFilter;
  /** As the date field writes it; empty for every day. It still applies while its row is hidden. */
  day: string;
}

/** The tabs, the kind filters and the day filter. */
export function createSearchControls(onChange: () => void) {
  let scope: SearchScope = { tab: "chats", filter: "all", day: "" };
  /** Whoever narrows what a tab shows has chosen that tab, too. */
  let isTabChosen = false;
  const isNewAnswer = createChangeDetector();

  function narrow(change: Partial<SearchScope>): void {
    scope = { ...scope, ...change };
    isTabChosen = true;
    onChange();
  }

  const tabRow = createTabRow<SearchTab>("search-tab", (tab) => narrow({ tab }));
  const tabStrip = buildElement("div", { class: "search-tabs-wrap hidden" }, [tabRow.root]);
  const filterRow = createTabRow<ChatSearchFilter>("search-filter", (filter) => narrow({ filter }));
  const dateRow = createDateRow((day) => narrow({ day }));

  /**
   * The first tab with results, unless the user has chosen one. A new message does not turn to another tab, and a day that
   * empties the chosen one leads to the chats.
   */
  function settleTab(tabs: readonly CountedTab<SearchTab>[], hasNewAnswer: boolean): void {
    const current = tabs.find(({ id }) => id === scope.tab);
    if (!current) {
      scope = { ...scope, tab: "chats" };
      isTabChosen &&= !hasNewAnswer;
    }
    if (isTabChosen || (current?.count && !hasNewAnswer)) return;
    scope = { ...scope, tab: tabs.find(({ count }) => count > 0)?.id ?? "chats" };
  }

  /** Falls back from a tab or a filter that has nothing left to show. */
  function draw(local: LocalSearchResult, { searchQuery, searchResults }: SearchState): void {
    const tabs = visibleTabs(local, searchResults);
    settleTab(tabs, isNewAnswer(searchQuery, searchResults));
    if (scope.tab === "chats" && local.historyCounts[scope.filter] === 0) scope = { ...scope, filter: "all" };

    const { tab, filter, day } = scope;
    setHidden(tabStrip, false);
    tabStrip.classList.toggle("is-single", tabs.length === 1);
    tabRow.draw(tabs, tab);
    filterRow.draw(tab === "chats" ? historyFilters(local) : [], filter);
    dateRow.draw(tab !== "channels" && (local.historyCounts.all > 0 || day) ? day : null);
  }

  /** For a blank query. The day is kept for the next one. */
  function clear(): void {
    scope = { ...scope, tab: "chats", filter: "all" };
    isTabChosen = false;
    setHidden(tabStrip, true);
    tabRow.draw([], scope.tab);
    filterRow.draw([], scope.filter);
    dateRow.draw(null);
  }

  return { rows: [tabStrip, filterRow.root, dateRow.root], scope: () => scope, draw, clear };
}
