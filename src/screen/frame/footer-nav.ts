/*
 * Draws the footer's tab bar and marks the tab of the current page. On mobile-like devices the
 * footer is hidden and emptied; elsewhere the bar is built once and later calls only update its
 * tabs.
 */
import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setChildren, setHidden } from "../../core/dom/reconcile";
import type { PageName } from "../../core/model/app-state";
import type { DrawnState } from "../../core/model/state/account/online";
import { isMobileLikeUi } from "../../core/platform/device/device-traits";

/**
 * A tab can stand for several pages: "sessions" lights the profile tab. A page in no list lights
 * none.
 */
const TABS: readonly { text: string; action: string; pages: readonly PageName[] }[] = [
  { text: "Контакты", action: "nav-main", pages: ["main"] },
  { text: "Профиль", action: "nav-profile", pages: ["profile", "sessions"] },
  { text: "Файлы", action: "nav-files", pages: ["files"] },
];

function buildTabBar(): HTMLElement {
  const tabs = TABS.map(({ text, action }) =>
    buildElement("button", { class: "footer-tab icon", type: "button", role: "tab", "data-action": action }, [text]),
  );
  return buildElement("div", { class: "footer-nav", role: "tablist" }, tabs);
}

export function renderFooterNav(footer: HTMLElement, { page }: DrawnState): void {
  const mobile = isMobileLikeUi();
  setHidden(footer, mobile);
  const bar = mobile ? null : (footer.firstElementChild ?? buildTabBar());
  setChildren(footer, [bar]);

  for (const [index, tab] of [...(bar?.children ?? [])].entries()) {
    // Tabs are matched by position, so the bar must keep the order of the table.
    const active = TABS[index]?.pages.includes(page) ?? false;
    tab.classList.toggle("footer-tab-active", active);
    setAttribute(tab, "aria-selected", String(active));
  }
}
