/*
 * Builds the emoji dialog and runs its opening, searching and closing. The catalogue is loaded on
 * demand, and until it is there the field is disabled and a status text replaces the grid.
 * Opening, typing and clearing all end in `refresh`, which redraws from the field, the loaded
 * catalogue and the recents taken at the opening. Escape and the close button only call `onClose`;
 * the owner has to call `hide`.
 */
import { createDebouncer } from "../../core/async/debounce";
import { lazyModule } from "../../core/async/lazy-module";
import { oncePerFrame } from "../../core/async/next-frame";
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { focusElement } from "../../core/dom/focus";
import { setDisabled, setHidden } from "../../core/dom/reconcile";
import { stopEvent } from "../../core/dom/stop-event";
import { createChangeDetector } from "../../core/same-inputs";
import { createEmojiGrid } from "./emoji-grid";
import { loadEmojiRecents } from "./emoji-recents";

/** Long enough for the closing transition. */
const HIDE_DELAY_MS = 160;
const SEARCH_LABEL = "Поиск эмодзи";

interface EmojiPickerOptions {
  onPick: (emoji: string) => void;
  onClose: () => void;
}

/** The picker as drawn: a search field over the grid. What a pick means is up to its owner. */
export function createEmojiPicker({ onPick, onClose }: EmojiPickerOptions) {
  const catalogue = lazyModule(() => import("./emoji-sections"));
  const grid = createEmojiGrid(onPick);
  const field = buildElement("input", { class: "emoji-search-input", type: "search", "aria-label": SEARCH_LABEL });
  const clearButton = buildButton("emoji-search-clear btn-icon btn-small field-action", "x", clearSearch, {
    "aria-label": "Очистить поиск",
    "data-action": "emoji-search-clear",
  });
  const closeButton = buildButton("btn btn-icon emoji-close", "x", onClose, {
    "aria-label": "Закрыть эмодзи",
    "data-action": "emoji-close",
  });
  const search = buildElement("label", { class: "emoji-search field-with-action icon", role: "search" }, [
    field,
    clearButton,
  ]);
  const element = buildElement(
    "div",
    { class: "emoji-popover popover hidden", role: "dialog", "aria-label": "Эмодзи" },
    [buildElement("div", { class: "emoji-head" }, [search, closeButton]), grid.tabs, grid.content],
  );
  // The class comes a frame after the element is unhidden, since a transition needs an earlier
  // visible state to start from.
  const fadeIn = oncePerFrame(() => element.classList.add("emoji-open"));
  const delayedHide = createDebouncer(() => setHidden(element, true), HIDE_DELAY_MS);
  const queryChanged = createChangeDetector();
  /** As of the opening: sorted anew after each pick, they would move away from under a finger that taps again. */
  let recents: readonly string[] = [];

  function markSearching(searching: boolean): void {
    search.classList.toggle("has-value", searching);
    element.classList.toggle("emoji-searching", searching);
  }

  function refresh(textWithoutCatalogue = "Загрузка эмодзи..."): void {
    const loaded = catalogue.peek();
    const query = field.value;
    // A query of spaces alone does not count as searching.
    const searching = query.trim() !== "";
    setDisabled(field, !loaded);
    field.placeholder = loaded ? SEARCH_LABEL : "Загрузка эмодзи";
    markSearching(searching);
    if (!loaded) {
      grid.renderSections([], [], textWithoutCatalogue);
      return;
    }
    const sections = loaded.buildEmojiSections(recents);
    const emptyText = searching ? "Ничего не найдено" : "Эмодзи пока нет";
    // All sections are passed beside the filtered ones, so the tabs stay while a search narrows
    // the grid.
    grid.renderSections(sections, loaded.filterEmojiSections(sections, query), emptyText);
    // Only a changed query returns to the top; a redraw with the same one keeps the user's place.
    // This precedes `followScroll`, which reads the scroll position to choose the tab.
    if (queryChanged(query)) grid.content.scrollTop = 0;
    grid.followScroll();
  }

  function clearSearch(): void {
    field.value = "";
    refresh();
    focusElement(field);
  }

  /** A catalogue that failed to load is asked for again at the next opening, not in a loop. */
  function show(): void {
    // Reopened within 160 ms of closing, the picker would otherwise be hidden by the timer still
    // running.
    delayedHide.cancel();
    recents = loadEmojiRecents();
    setHidden(element, false);
    refresh();
    fadeIn.schedule();
    // The failure text is passed whatever the outcome, because `refresh` uses it only if the
    // catalogue is still absent.
    if (!catalogue.peek()) void catalogue.load().then(() => refresh("Не удалось загрузить эмодзи"));
  }

  function hide(): void {
    // The grid is not redrawn here, so its content holds still during the closing transition; the
    // next `show` refreshes it.
    field.value = "";
    markSearching(false);
    // A fade-in still waiting for its frame would put the class back after the removal below.
    fadeIn.cancel();
    element.classList.remove("emoji-open");
    delayedHide.schedule();
  }

  // Wrapped so that the event is not taken for the `textWithoutCatalogue` argument.
  field.addEventListener("input", () => refresh());
  element.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    stopEvent(event);
    onClose();
  });

  return { element, show, hide };
}
