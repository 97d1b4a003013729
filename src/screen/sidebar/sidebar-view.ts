/*
 * Draws the sidebar from the app state and keeps its long-lived elements across redraws. Creation
 * builds one search bar, one chat list and the table of layouts, and returns the render function.
 * Each render picks a layout for the device, honours a pending scroll reset, updates the search
 * field and stops there if nothing shown has changed. Otherwise it builds a model, lets the layout
 * turn it into elements and puts them in place. The only state kept between draws is the user's
 * last place and a count of loaded modules.
 */
import { oncePerFrame } from "../../core/async/next-frame";
import { focusElement } from "../../core/dom/focus";
import { setAttribute, setChildren } from "../../core/dom/reconcile";
import type { AppLayout } from "../../core/layout/app-layout";
import type { MobileSidebarTab, PageName } from "../../core/model/app-state";
import { conversationKey } from "../../core/model/chat-target";
import type { ContextMenuTarget } from "../../core/model/dialogs/context-menu";
import type { DrawnState } from "../../core/model/state/account/online";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { createChangeDetector } from "../../core/same-inputs";
import { takeSidebarScrollReset } from "../../features/navigation/sidebar/scroll-reset";
import { buildSidebarSearchBar } from "./controls/search-bar";
import { listTabFor } from "./controls/tabs";
import { bindHeaderScroll } from "./layouts/header";
import { createSidebarLayouts, detectSidebarLayout, type SidebarLayout } from "./layouts/layouts";
import type { SidebarCallbacks, SidebarContent } from "./layouts/surface";
import { buildChatlist } from "./lists/chat-list";
import { createContactIndexer } from "./model/contact-index";
import { buildSidebarModel, normalizeSidebarQuery } from "./model/sidebar-model";
import { SHOWN_FIELDS, type SidebarState } from "./model/sidebar-state";

interface SidebarViewOptions {
  layout: Pick<AppLayout, "sidebar" | "sidebarBody" | "sidebarDock" | "sidebarResizeHandle" | "input">;
  actions: SidebarCallbacks;
  redraw: () => void;
}

/** Where the user is, as far as the list's scroll position cares. */
interface Place {
  page: PageName;
  tab: MobileSidebarTab;
  currentSelectedKey: string;
}

/** Empty while no chat is open or a page covers it. */
function sidebarSelectedKey({ page, selected }: SidebarState): string {
  return page === "main" && selected ? conversationKey(selected) : "";
}

/**
 * Decides whether the old scroll position still means anything. A new tab goes to the top, opening
 * a page keeps the position, and coming back from one goes to the top. Going from an open chat to
 * none resets it on every layout but the desktop, where the list stays in view beside the chat.
 */
function startsAtTop(before: Place, now: Place, layout: SidebarLayout): boolean {
  if (before.tab !== now.tab) return true;
  if (now.page !== "main") return false;
  const leftChat = before.currentSelectedKey !== "" && now.currentSelectedKey === "";
  return before.page !== "main" || (leftChat && layout !== "desktop");
}

/** Gives `renderSidebar`. The body and the search field are never replaced, so scroll and caret need no restoring. */
export function createSidebarView({ layout, actions, redraw }: SidebarViewOptions) {
  const { sidebar, sidebarBody, input: composer } = layout;
  const searchBar = buildSidebarSearchBar(actions);
  const chatlist = buildChatlist(sidebarBody, actions);
  const indexContacts = createContactIndexer();
  const inputsChanged = createChangeDetector();
  const toTopAgain = oncePerFrame(() => sidebarBody.scrollTo(0, 0));
  const setHeader = bindHeaderScroll(sidebarBody);
  // Takes part in the change check. The arrival of a module alters no state, so without this count
  // the check would find nothing new and the loading placeholder would stay.
  let modulesLoaded = 0;
  let place: Place | undefined;

  const layouts = createSidebarLayouts({ actions, searchBar, chatlist }, () => {
    modulesLoaded += 1;
    redraw();
  });

  // The drawer gives the body the focus when its layout has not arrived yet.
  sidebarBody.tabIndex = -1;
  if (isIosDevice()) searchBar.disableSearchWhileTyping(composer);

  // Scrolls at once and again through the frame scheduler; the reason for the second time is
  // below.
  function scrollToTop(): void {
    sidebarBody.scrollTo(0, 0);
    chatlist.rewind();
    // A flick that is still coasting would carry on in the new list.
    toTopAgain.schedule();
  }

  // The same body, dock and resize handle are passed in each time, so only the elements on top and
  // the content of the body differ from one layout to another.
  function mount({ top, body }: SidebarContent): void {
    sidebarBody.classList.toggle("sidebar-body-chatlist", body === chatlist.element);
    setChildren(sidebarBody, [body]);
    setChildren(sidebar, [...top, sidebarBody, layout.sidebarDock, layout.sidebarResizeHandle]);
    setHeader(top[0]);
  }

  function draw(state: SidebarState, kind: SidebarLayout, menuTarget: ContextMenuTarget | null): void {
    const { page, mobileSidebarTab } = state;
    const isMobile = kind === "mobile";
    // Outside the phone layout the stored tab is mapped to one that has a list. The mapped tab is
    // what gets remembered as the place, so choosing "menu" on a desktop does not count as a
    // change of tab and keeps the scroll.
    const tab = isMobile ? mobileSidebarTab : listTabFor(mobileSidebarTab);
    const before = place;
    place = { page, tab, currentSelectedKey: sidebarSelectedKey(state) };
    // On the first draw there is no earlier place, so nothing is scrolled.
    if (before && startsAtTop(before, place, kind)) scrollToTop();

    const focused = sidebar.contains(document.activeElement) ? document.activeElement : null;
    setAttribute(sidebar, "data-sidebar-tab", tab);
    sidebarBody.classList.toggle("sidebar-mobile-body", isMobile);
    mount(layouts[kind](buildSidebarModel(state, indexContacts(state), menuTarget)));
    // A row that moved up the list, or the field that moved to another layout, dropped the focus on the way.
    if (focused && focused !== document.activeElement) focusElement(focused);
  }

  // Safe to call on any store change, because the costly part runs only when an input differs.
  return function renderSidebar(state: DrawnState): void {
    const kind = detectSidebarLayout();
    const menuTarget = state.modal?.kind === "context_menu" ? state.modal.payload.target : null;
    const shown = [kind, modulesLoaded, menuTarget, normalizeSidebarQuery(state.sidebarQuery)];
    // Taken before the change check, so that a reset is obeyed even if the state is the same as
    // last time.
    const forceResetScroll = takeSidebarScrollReset(sidebar, sidebarBody);
    // The check below sees the normalized query, in which "анна " and "анна" are equal. The field
    // is therefore given the raw text on each render.
    searchBar.setValue(state.sidebarQuery);
    if (forceResetScroll) scrollToTop();
    if (inputsChanged(...shown, ...SHOWN_FIELDS.map((field) => state[field]))) draw(state, kind, menuTarget);
  };
}
