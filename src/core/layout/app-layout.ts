/*
 * Builds the page's fixed skeleton of header, sidebar, chat column, right column, footer and
 * overlays, and returns its elements as one flat object. Small builders each make one region and
 * return its parts; `createAppLayout` joins them into a tree and puts it into the root in place of
 * what was there, except the splash. Many parts start with the class "hidden" and are shown later
 * through the returned handles, as `setChatTopShown` does.
 */
import { buildElement } from "../dom/build-element";
import { setHidden } from "../dom/reconcile";
import { buildInputArea } from "./input-area";

interface LayoutOptions {
  /** iOS in installed display, where the composer wants the keyboard's own assistance. */
  iosStandalone: boolean;
}

function buildHeader() {
  const headerLeft = buildElement("div", { class: "hdr-left" });
  const headerRight = buildElement("div", { class: "hdr-right" });
  const hotkeys = buildElement("div", { class: "hotkeys" });
  const header = buildElement("header", { class: "hdr" }, [headerLeft, headerRight, hotkeys]);
  return { header, headerLeft, headerRight, hotkeys };
}

function buildSidebar() {
  const sidebarBody = buildElement("div", { class: "sidebar-body" });
  const sidebarDock = buildElement("div", { class: "sidebar-bottom-dock", "aria-hidden": "true" });
  const sidebarResizeHandle = buildElement("div", { class: "sidebar-resize-handle", "aria-hidden": "true" });
  const sidebar = buildElement("aside", { class: "sidebar" }, [sidebarBody, sidebarDock, sidebarResizeHandle]);
  return { sidebar, sidebarBody, sidebarDock, sidebarResizeHandle };
}

function buildChat() {
  const chatTop = buildElement("div", { class: "chat-top hidden" });
  const chatSearchResults = buildElement("div", { class: "chat-search-results hidden" });
  const chatHost = buildElement("div", { class: "chat-host" });
  const chatJumpBadge = buildElement("span", { class: "chat-jump-badge badge hidden", "aria-hidden": "true" });
  // The arrow and the badge are hidden from assistive technology, so the button is announced by
  // its `aria-label` alone, without the badge's content.
  const chatJump = buildElement(
    "button",
    { class: "btn btn-icon chat-jump hidden", type: "button", "data-action": "chat-jump-bottom", "aria-label": "Вниз" },
    [buildElement("span", { class: "chat-jump-icon", "aria-hidden": "true" }, ["↓"]), chatJumpBadge],
  );
  const chat = buildElement("main", { class: "chat" }, [chatTop, chatSearchResults, chatHost, chatJump]);
  // Not a child of `chat`: `createAppLayout` places it between the `main` element and the input
  // area.
  const chatSearchFooter = buildElement("div", { class: "chat-search-footer hidden" });
  return { chat, chatTop, chatSearchResults, chatHost, chatJump, chatJumpBadge, chatSearchFooter };
}

/** Builds the static frame once, next to the start-up splash, and hands out the elements that get filled. */
export function createAppLayout(root: HTMLElement, { iosStandalone }: LayoutOptions) {
  // The header itself stays out of the returned layout; `setChatTopShown` reaches it as the parent
  // of `headerLeft`.
  const { header, ...headerParts } = buildHeader();
  // The parts are spread into one object, so their names must differ across all builders: a later
  // part of the same name would silently replace an earlier handle.
  const layout = {
    ...headerParts,
    ...buildSidebar(),
    ...buildChat(),
    ...buildInputArea(iosStandalone),
    rightCol: buildElement("aside", { class: "right-col hidden", "aria-hidden": "true" }),
    footer: buildElement("footer", { class: "footer" }),
    toastHost: buildElement("div", { class: "toast-host hidden", "aria-live": "polite", "aria-atomic": "true" }),
    navOverlay: buildElement("div", { class: "nav-overlay hidden", "aria-hidden": "true" }),
    overlay: buildElement("div", { class: "overlay hidden" }),
  };

  const chatColumn = buildElement("div", { class: "chat-col" }, [
    layout.chat,
    layout.chatSearchFooter,
    layout.inputWrap,
  ]);
  const app = buildElement("div", { class: "app" }, [
    header,
    buildElement("div", { class: "grid" }, [layout.sidebar, chatColumn, layout.rightCol]),
    layout.footer,
    layout.toastHost,
    layout.navOverlay,
    layout.overlay,
  ]);

  // The splash is left where it is: moving it would restart its animation.
  const splash = [...root.children].find((child) => child.classList.contains("boot"));
  // The live `childNodes` is copied first, since removing nodes while walking it would skip some.
  // It includes text nodes, which `children` leaves out. Without a splash, `splash` is undefined
  // and every node goes.
  for (const node of [...root.childNodes]) if (node !== splash) node.remove();
  root.append(app);
  return layout;
}

export type AppLayout = ReturnType<typeof createAppLayout>;

/** The header is told by a class: a `:has()` that looked into the chat would restyle it on every change in any column. */
export function setChatTopShown({ headerLeft, chatTop }: AppLayout, shown: boolean): void {
  setHidden(chatTop, !shown);
  // `headerLeft` must stay a direct child of the header, or the class would land on another
  // element.
  headerLeft.parentElement?.classList.toggle("hdr-under-chat", shown);
}
