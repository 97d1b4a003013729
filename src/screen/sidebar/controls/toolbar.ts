/*
 * Builds the two header buttons of the wide layouts once: one opens the tools menu, the other
 * creates a group or a board. The returned function takes the current tab, relabels the create
 * button to match and returns the same toolbar element.
 */
import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { setAttribute } from "../../../core/dom/reconcile";
import { stopEvent } from "../../../core/dom/stop-event";
import type { AppActions } from "../../../core/model/app-actions";
import type { ListTab } from "./tabs";

type ToolbarActions = Pick<AppActions, "onOpenSidebarToolsMenu" | "onOpenGroupCreate" | "onOpenBoardCreate">;

const BUTTON_CLASSES = "btn btn-icon sidebar-header-btn";

/** The tools menu, and a "+" that creates what the current tab lists. */
export function buildSidebarHeaderToolbar(actions: ToolbarActions) {
  // Shared by the click handler and the returned function. It is read at the moment of the click,
  // so the button follows the tab without a new listener.
  let createsBoard = false;
  const menu = buildElement("button", { class: BUTTON_CLASSES, type: "button", title: "Меню", "aria-label": "Меню" }, [
    "☰",
  ]);
  const create = buildButton(`${BUTTON_CLASSES} sidebar-header-btn-primary`, "+", () =>
    createsBoard ? actions.onOpenBoardCreate() : actions.onOpenGroupCreate(),
  );
  const toolbar = buildElement("div", { class: "sidebar-header-toolbar" }, [menu, create]);

  menu.addEventListener("click", (event) => {
    stopEvent(event);
    // Measured on each click, since the button moves with the layout. The menu is given the
    // button's lower right corner, in viewport coordinates.
    const { right, bottom } = menu.getBoundingClientRect();
    actions.onOpenSidebarToolsMenu(right, bottom);
  });

  return (tab: ListTab): HTMLElement => {
    // Contacts fall in with groups: only the boards tab makes the button create a board.
    createsBoard = tab === "boards";
    const label = createsBoard ? "Создать канал" : "Создать группу";
    for (const name of ["title", "aria-label"]) setAttribute(create, name, label);
    return toolbar;
  };
}
