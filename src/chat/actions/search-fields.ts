/*
 * Connects the search's text and date fields to the search actions through listeners on a
 * surrounding region. Events are matched by the id of their target, so fields drawn or replaced
 * later work without new listeners.
 */
import { isInputMethodKey } from "../../core/dom/composition";
export interface SearchFieldOptions {
  markUserInput: () => void;
  chatSearch: {
    setChatSearchQuery: (query: string) => void;
    setChatSearchDate: (date: string) => void;
    stepChatSearch: (step: 1 | -1) => void;
    closeChatSearch: () => void;
  };
}

const QUERY_FIELD = "chat-search-input";
const DATE_FIELD = "chat-search-date";

function fieldOf({ target }: Event, id: string): HTMLInputElement | null {
  return target instanceof HTMLInputElement && target.id === id ? target : null;
}

/** Serves the in-chat search's text and date fields, wherever inside `region` they are drawn. */
export function installChatSearchFields(region: HTMLElement, { markUserInput, chatSearch }: SearchFieldOptions): void {
  function follow(type: "input" | "change", id: string, setValue: (value: string) => void): void {
    region.addEventListener(type, (event) => {
      const field = fieldOf(event, id);
      if (!field) return;
      // Reported before the value is passed on, and only for the matching field, so other inputs
      // in the region do not count.
      markUserInput();
      setValue(field.value);
    });
  }

  follow("input", QUERY_FIELD, chatSearch.setChatSearchQuery);
  follow("input", DATE_FIELD, chatSearch.setChatSearchDate);
  // The date field is followed on both events, so one choice can deliver the same date twice and
  // the setter must bear repetition.
  follow("change", DATE_FIELD, chatSearch.setChatSearchDate);

  region.addEventListener("keydown", (event) => {
    // Keys that belong to an input method are left alone, so an Enter that confirms composed text
    // does not move the search.
    if (!fieldOf(event, QUERY_FIELD) || isInputMethodKey(event) || (event.key !== "Enter" && event.key !== "Escape"))
      return;
    event.preventDefault();
    // Enter steps by 1 and Shift+Enter by -1; the only other key that gets this far is Escape.
    if (event.key === "Enter") chatSearch.stepChatSearch(event.shiftKey ? -1 : 1);
    else chatSearch.closeChatSearch();
  });
}
