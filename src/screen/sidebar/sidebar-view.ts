import { oncePerFrame } from "../../core/async/next-frame";
import { focusElement } from "../../core/dom/focus";
import { createChangeDetector, setAttribute, setChildren } from "../../core/dom/reconcile";
import type { AppLayout } from "../../core/layout/app-layout";
import type { AppState, MobileSidebarTab, PageName } from "../../core/model/app-state";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { takeSidebarScrollReset } from "../../features/navigation/sidebar/scroll-reset";
import { buildSidebarSearchBar } from "./controls/search-bar";
import { listTabFor } from "./controls/tabs";
import { createSidebarLayouts, detectSidebarLayout, type SidebarLayout } from "./layouts/layouts";
import type { SidebarCallbacks, SidebarContent } from "./layouts/surface";
import { buildChatlist } from "./lists/chat-list";
import { createContactIndexer } from "./model/contact-index";
import { buildSidebarModel, normalizeSidebarQuery } from "./model/sidebar-model";

/** The fields that the sidebar shows, beside the filter and the open menu. */
const SHOWN_FIELDS = [
  "page",
  "selected",
  "mobileSidebarTab",
  "sidebarArchiveOpen",
  "conn",
  "authed",
  "selfId",
  "friends",
  "topPeers",
  "groups",
  "boards",
  "profiles",
  "presenceTick",
  "avatarsRev",
  "conversations",
  "drafts",
  "lastRead",
  "pinned",
  "archived",
  "muted",
  "fileOffersIn",
  "pendingIn",
  "pendingOut",
  "pendingGroupInvites",
  "pendingGroupJoinRequests",
  "pendingBoardInvites",
] as const;

interface SidebarViewOptions {
  layout: Pick<AppLayout, "sidebar" | "sidebarBody" | "sidebarDock" | "sidebarResizeHandle" | "input">;
  actions: SidebarCallbacks;
  redraw: () => void;
}

/** Where the user is, as far as the list's scroll position cares. */
interface Place {
  page: PageName;
  tab: MobileSidebarTab;
  inChat: boolean;
}

function startsAtTop(before: Place, now: Place, layout: SidebarLayout): boolean {
  if (before.tab !== now.tab) return true;
  if (now.page !== "main") return false;
  return before.page !== "main" || (layout !== "desktop" && before.inChat && !now.inChat);
}

/** Gives `renderSidebar`. The body and the search field are never replaced, so scroll and caret need no restoring. */
export function createSidebarView({ layout, actions, redraw }: SidebarViewOptions) {
  const { sidebar, sidebarBody, input: composer } = layout;
  const searchBar = buildSidebarSearchBar(actions);
  const chatlist = buildChatlist(sidebarBody, actions);
  const indexContacts = createContactIndexer();
  const inputsChanged = createChangeDetector();
  const toTopAgain = oncePerFrame(() => sidebarBody.scrollTo(0, 0));
  let modulesLoaded = 0;
  let place: Place | undefined;
  let header: HTMLElement | undefined;

  const layouts = createSidebarLayouts({ actions, searchBar, chatlist }, () => {
    modulesLoaded += 1;
    redraw();
  });

  const markHeader = () => header?.classList.toggle("sidebar-header-scrolled", sidebarBody.scrollTop > 0);
  sidebarBody.addEventListener("scroll", markHeader, { passive: true });
  // The drawer gives the body the focus when its layout has not arrived yet.
  sidebarBody.tabIndex = -1;

  // With a second field within reach, iOS offers arrows above the keyboard that jump out of the composer.
  if (isIosDevice()) {
    for (const type of ["focus", "blur"]) composer.addEventListener(type, () => searchBar.setLocked(type === "focus"));
  }

  function scrollToTop(): void {
    sidebarBody.scrollTo(0, 0);
    chatlist.rewind();
    // A flick that is still coasting would carry on in the new list.
    toTopAgain.schedule();
  }

  function mount({ top, body }: SidebarContent): void {
    sidebarBody.classList.toggle("sidebar-body-chatlist", body === chatlist.element);
    setChildren(sidebarBody, [body]);
    setChildren(sidebar, [...top, sidebarBody, layout.sidebarDock, layout.sidebarResizeHandle]);
    if (header === top[0]) return;
    header = top[0];
    markHeader();
  }

  function draw(state: AppState, kind: SidebarLayout): void {
    const { page, selected, mobileSidebarTab } = state;
    const tab = kind === "mobile" ? mobileSidebarTab : listTabFor(mobileSidebarTab);
    const before = place;
    place = { page, tab, inChat: selected !== null };
    if (before && startsAtTop(before, place, kind)) scrollToTop();

    const focused = sidebar.contains(document.activeElement) ? document.activeElement : null;
    setAttribute(sidebar, "data-sidebar-tab", tab);
    sidebarBody.classList.toggle("sidebar-mobile-body", kind === "mobile");
    mount(layouts[kind](buildSidebarModel(state, indexContacts(state))));
    // A row that moved up the list, or the field that moved to another layout, dropped the focus on the way.
    if (focused && focused !== document.activeElement) focusElement(focused);
  }

  return function renderSidebar(state: AppState): void {
    const kind = detectSidebarLayout();
    const menu = state.modal?.kind === "context_menu" ? state.modal.payload.target : null;
    const query = normalizeSidebarQuery(state.sidebarQuery);
    searchBar.setValue(state.sidebarQuery);
    if (takeSidebarScrollReset(sidebar, sidebarBody)) scrollToTop();
    if (inputsChanged(kind, modulesLoaded, menu, query, ...SHOWN_FIELDS.map((field) => state[field])))
      draw(state, kind);
  };
}
