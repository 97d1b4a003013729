/*
 * Builds the search field and its filter tabs once, then brings them in line with the state at
 * each draw. Each tab is a closure over its own button and counter, and the bar calls them all
 * before placing them. Clicks are only labelled through data attributes; nothing here listens for
 * them.
 */
import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setChildren, setDisabled, setText } from "../../core/dom/reconcile";
import { CHAT_SEARCH_FILTERS } from "../../core/model/chat-view";
import { isChatSearchActive } from "../../core/model/state/selected-chat";
import type { ChatState } from "../chat-view";

function createFilterTab({ id, label }: (typeof CHAT_SEARCH_FILTERS)[number]) {
  const count = buildElement("span", { class: "chat-search-filter-count" });
  const tab = buildElement(
    "button",
    {
      class: "chat-search-filter",
      type: "button",
      role: "tab",
      "data-action": "chat-search-filter",
      "data-filter": id,
    },
    [label, count],
  );

  return ({ chatSearchFilter, chatSearchCounts }: ChatState): HTMLElement => {
    tab.classList.toggle("is-active", id === chatSearchFilter);
    setAttribute(tab, "aria-selected", String(id === chatSearchFilter));
    // A filter without hits cannot be chosen, but "all" stays enabled even at zero, so there is a
    // way back from the other filters.
    setDisabled(tab, id !== "all" && chatSearchCounts[id] === 0);
    setText(count, String(chatSearchCounts[id]));
    return tab;
  };
}

/** The field stays one element for good: focus, caret and input methods depend on that. */
export function createChatSearchBar() {
  const input = buildElement("input", {
    class: "modal-input chat-search-input",
    id: "chat-search-input",
    type: "search",
    placeholder: "Найти в чате…",
    inputmode: "text",
    "data-ios-assistant": "off",
  });
  const row = buildElement("div", { class: "chat-search-row" }, [input]);
  const filters = buildElement("div", { class: "chat-search-filters", role: "tablist" });
  const bar = buildElement("div", { class: "chat-search" });
  // Kept outside the render function so that the same buttons are reused and can hold focus across
  // draws.
  const tabs = CHAT_SEARCH_FILTERS.map(createFilterTab);

  return function renderChatSearchBar(state: ChatState): HTMLElement {
    // Writing the value can move the caret to the end, so it is written only when it differs from
    // the state, for example after the query was cleared elsewhere.
    if (input.value !== state.chatSearchQuery) input.value = state.chatSearchQuery;
    const tabElements = tabs.map((renderTab) => renderTab(state));
    setChildren(filters, tabElements);
    setChildren(bar, [row, isChatSearchActive(state) && filters]);
    return bar;
  };
}
