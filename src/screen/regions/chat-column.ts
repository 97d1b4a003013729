import { buildElement } from "../../core/dom/build-element";
import { setChildren, setHidden } from "../../core/dom/reconcile";
import { type AppLayout, setChatTopShown } from "../../core/layout/app-layout";
import type { AppActions } from "../../core/model/app-actions";
import type { AppState, PageName } from "../../core/model/app-state";
import type { DrawnState } from "../../core/model/state/account/online";
import { getDrawnTarget } from "../../core/model/state/selected-chat";
import { createMainPages } from "./main-pages";

/** The open conversation, as the screen drives it. */
export interface ChatRegion {
  renderChat(state: AppState): void;
  /** Something else takes the chat's place. Called before the host is touched, on every such render. */
  hideChat(): void;
}

interface ChatColumnOptions {
  layout: AppLayout;
  actions: AppActions;
  chat: ChatRegion;
  redraw: () => void;
}

/** The middle column, which shows one of: an inline dialog, a page, the open chat. */
export function createChatColumn({ layout, actions, chat, redraw }: ChatColumnOptions) {
  const { chatHost } = layout;
  const pages = createMainPages({ host: chatHost, actions, redraw });
  const inlinePage = buildElement("div", { class: "page modal-page" });
  const escapeHint = buildElement("div", { class: "msg msg-sys" }, ["Esc — назад"]);
  let lastPage: PageName = "main";
  let lastDialog: HTMLElement | null = null;
  let pageOffset = 0;

  function hideChatSurfaces(): void {
    chat.hideChat();
    chatHost.removeAttribute("data-chat-key");
    setHidden(layout.chatJump, true);
    setChatTopShown(layout, false);
    setChildren(layout.chatTop, []);
    for (const bar of [layout.chatSearchFooter, layout.chatSearchResults]) {
      setHidden(bar, true);
      setChildren(bar, []);
    }
  }

  return function renderChatColumn(state: DrawnState, inlineDialog: HTMLElement | null, mobileUi: boolean): void {
    const entered = state.page !== lastPage;
    lastPage = state.page;
    const dialogChanged = inlineDialog !== lastDialog;
    if (entered) pageOffset = 0;
    else if (dialogChanged && !lastDialog) pageOffset = chatHost.scrollTop;
    lastDialog = inlineDialog;
    layout.chat.classList.toggle("chat-page", state.page !== "main" || inlineDialog !== null);

    if (!getDrawnTarget(state)) {
      hideChatSurfaces();
      if (entered) chatHost.scrollTop = 0;
    }

    setChildren(inlinePage, [inlineDialog, !mobileUi && escapeHint]);
    if (inlineDialog) setChildren(chatHost, [inlinePage]);
    else if (state.page === "main") chat.renderChat(state);
    else pages.renderLazyPage(state, state.page, entered);
    // Everything in this column shares one scroll position; the chat sees to its own.
    if (dialogChanged && (inlineDialog || state.page !== "main")) chatHost.scrollTop = inlineDialog ? 0 : pageOffset;
  };
}
