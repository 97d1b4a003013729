/*
 * Builds the sidebar's search field, its clear button and the archive toggle once, and returns
 * functions that update them in place. What the user types goes out through onSetSidebarQuery, and
 * setValue writes the current filter back into the field. render fits the placeholder and the
 * archive count to the tab, and returns the same bar element on each pass. Clearing also goes
 * through the action, so neither the button nor Escape touches the field's text directly.
 */
import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { setAttribute, setChildren, setDisabled, setHidden, setText } from "../../../core/dom/reconcile";
import type { AppActions } from "../../../core/model/app-actions";
import type { SidebarModel } from "../model/sidebar-model";
import type { ListTab } from "./tabs";

type SearchActions = Pick<AppActions, "onSetSidebarQuery" | "onToggleSidebarArchive">;

const PLACEHOLDERS: Record<ListTab, string> = {
  contacts: "Поиск контакта",
  groups: "Поиск группы",
  boards: "Поиск канала",
};

/**
 * The button is created here and the returned function only updates it, so its focus outlasts a
 * change of count or state.
 */
function buildSidebarArchiveToggle(onToggle: () => void) {
  const button = buildButton("btn btn-icon sidebar-archive-toggle", "", onToggle);
  return (count: number, open: boolean): HTMLElement => {
    const text = `Архив (${count})`;
    setText(button, text);
    setAttribute(button, "title", text);
    setAttribute(button, "aria-pressed", String(open));
    button.classList.toggle("sidebar-archive-toggle-active", open);
    return button;
  };
}

/** One field for the page's life: a replaced one would lose the caret, and a phone keyboard's half-composed word. */
export function buildSidebarSearchBar({ onSetSidebarQuery, onToggleSidebarArchive }: SearchActions) {
  const icon = buildElement("span", { class: "sidebar-search-icon icon-only", "aria-hidden": true }, ["🔍"]);
  const input = buildElement("input", {
    class: "sidebar-search-input",
    type: "search",
    "aria-label": "Поиск",
    "data-ios-assistant": "off",
  });
  // clearAndFocus is a hoisted declaration, so it can be passed before its text; input exists by
  // the time a click runs it.
  const clear = buildButton("btn btn-icon btn-small sidebar-search-clear", "×", clearAndFocus, {
    title: "Очистить",
    "aria-label": "Очистить",
  });
  const bar = buildElement("div", { class: "sidebar-searchbar" });
  const renderArchiveToggle = buildSidebarArchiveToggle(onToggleSidebarArchive);

  function clearAndFocus(): void {
    onSetSidebarQuery("");
    // The click may have moved the focus to the button, so it is handed back for typing to go on.
    focusElement(input);
  }

  // Browsers that know the "search" event may fire it after "input" for the same edit. Both report
  // the whole value, so a second report repeats the first.
  for (const type of ["input", "search"]) input.addEventListener(type, () => onSetSidebarQuery(input.value));
  input.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    // Stops the browser's own Escape handling, such as emptying a search field, so that the action
    // alone clears the filter.
    event.preventDefault();
    onSetSidebarQuery("");
  });

  /** Takes the filter as it was typed, so that the field is written only when something else changed it. */
  function setValue(typed: string): void {
    if (input.value !== typed) input.value = typed;
    // Spaces alone count as no filter here: "  " stays in the field, but the clear button is
    // hidden.
    setHidden(clear, !typed.trim());
  }

  function render(model: SidebarModel, tab: ListTab): HTMLElement {
    // Contacts have no archive, so their count is fixed at 0 and the toggle never shows on that
    // tab.
    const archived = { contacts: 0, groups: model.groupArchiveCount, boards: model.boardArchiveCount }[tab];
    // With 3 archived groups this is the button reading "Архив (3)"; with none it is false, and
    // the bar gets no toggle.
    const archiveToggle = archived > 0 && renderArchiveToggle(archived, model.state.sidebarArchiveOpen);
    setAttribute(input, "placeholder", PLACEHOLDERS[tab]);
    setChildren(bar, [icon, input, clear, archiveToggle]);
    return bar;
  }

  /** With a second field within reach, iOS offers arrows above the keyboard that jump out of the composer. */
  function disableSearchWhileTyping(composer: HTMLElement): void {
    // Each call adds its own pair of listeners, so call it once for a composer.
    for (const type of ["focus", "blur"]) composer.addEventListener(type, () => setDisabled(input, type === "focus"));
  }

  return { render, setValue, disableSearchWhileTyping };
}

export type SearchBar = ReturnType<typeof buildSidebarSearchBar>;
