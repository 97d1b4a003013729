/*
 * Builds a row of tabs for the sidebar and names the tabs that hold lists. A click only reports
 * the chosen tab through onChoose; the highlight changes when the caller passes the new active tab
 * to the returned function. The same bar and buttons are kept throughout, so redrawing does not
 * take the focus from a tab.
 */
import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { setAttribute } from "../../../core/dom/reconcile";
import type { MobileSidebarTab } from "../../../core/model/app-state";

/**
 * ListTab is derived from this array, so a tab added here must also get a label and a search
 * placeholder, or the records keyed by it won't compile.
 */
export const LIST_TABS = ["contacts", "groups", "boards"] as const;
export type ListTab = (typeof LIST_TABS)[number];

const LABELS: Record<MobileSidebarTab, string> = {
  contacts: "Контакты",
  groups: "Группы",
  boards: "Каналы",
  menu: "Меню",
};
const ARROW_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

/** Only phones have a menu tab; wider layouts show the contacts in its place. */
export function listTabFor(tab: MobileSidebarTab): ListTab {
  return tab === "menu" ? "contacts" : tab;
}

function buildSidebarTabButton(tab: MobileSidebarTab, onChoose: (tab: MobileSidebarTab) => void) {
  const label = LABELS[tab];
  return buildButton("sidebar-tab icon", label, () => onChoose(tab), { role: "tab", title: label, "data-tab": tab });
}

/** Gives the function that marks the active tab. The arrow keys move the focus only; they switch nothing. */
export function createTabBar(
  classes: string,
  tabs: readonly MobileSidebarTab[],
  onChoose: (tab: MobileSidebarTab) => void,
) {
  const buttons = tabs.map((tab) => buildSidebarTabButton(tab, onChoose));
  const bar = buildElement(
    "div",
    { class: `sidebar-tabs ${classes}`, role: "tablist", "aria-label": "Раздел" },
    buttons,
  );

  bar.addEventListener("keydown", (event) => {
    const step = ARROW_STEPS[event.key];
    // Other keys have no step and keep their usual effect.
    if (!step) return;
    event.preventDefault();
    const focused = buttons.findIndex((button) => button.matches(":focus"));
    // The focus wraps at both ends. With three tabs, right from the last gives 3 % 3 = 0, the
    // first; left from the first gives -1, which at() reads as the last.
    focusElement(buttons.at((focused + step) % buttons.length));
  });

  return (active: MobileSidebarTab): HTMLElement => {
    for (const button of buttons) {
      const selected = button.dataset.tab === active;
      button.classList.toggle("sidebar-tab-active", selected);
      setAttribute(button, "aria-selected", String(selected));
    }
    return bar;
  };
}
