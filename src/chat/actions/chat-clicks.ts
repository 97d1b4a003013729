/*
 * Routes clicks in the chat, its search footer and its selection bar by the data-action of the
 * control that was hit. A chat click runs down a fixed chain: the click guard, then media, then
 * selection, then the controls, and the first step that claims it ends the chain. Short actions
 * run at once from a table shared by the chat and the selection bar, while the others are matched
 * against known names, stopped, and passed to deferredActions. The search fields and the
 * double-click reply get listeners of their own. The store is read at the moment of each event, so
 * no listener holds on to an earlier chat.
 */
import { closestToTarget } from "../../core/dom/event-target";
import { stopEvent } from "../../core/dom/stop-event";
import type { AppLayout } from "../../core/layout/app-layout";
import type { ChatTarget } from "../../core/model/chat-target";
import { isRightPanelOnSelectedChat } from "../../core/model/state/right-panel";
import { getSelectedTarget } from "../../core/model/state/selected-chat";
import { isCoarsePointerUi, isMobileLikeUi } from "../../core/platform/device/device-traits";
import { asOneOf, asText } from "../../core/readers";
import { CONTROLS, findMessageAt, MESSAGE_LINE } from "../gestures/message-target";
import { type ReplyStartOptions, startReply } from "../gestures/reply-start";
import {
  type ActionHandler,
  CHAT_SELECTION_BAR_ACTIONS,
  CHAT_SURFACE_DEFERRED_ACTIONS,
  type DeferredChatAction,
  type SelectionBarAction,
} from "./action-names";
import { claimMediaClick, type MediaClickActions } from "./media-clicks";
import { installChatSearchFields, type SearchFieldOptions } from "./search-fields";
import { claimSelectionClick, type SelectionClickOptions } from "./selection-clicks";

interface ChatClickOptions extends SelectionClickOptions, ReplyStartOptions, SearchFieldOptions {
  layout: Pick<AppLayout, "chat" | "chatSearchFooter" | "chatSelectionBar">;
  mediaActions: MediaClickActions;
  /**
   * Both receive a name already checked against the known lists, after the event has been stopped,
   * so they need not touch the event themselves.
   */
  deferredActions: {
    handleChatClick: (action: DeferredChatAction, ...click: Parameters<ActionHandler>) => void;
    handleSelectionBarClick: (action: SelectionBarAction) => void;
  };
  navigation: Record<"openUserPage" | "openGroupPage" | "openBoardPage", (id: string) => void> & {
    openRightPanel: (chat: ChatTarget) => void;
    closeRightPanel: () => void;
  };
  requestMoreHistory: () => void;
  retryHistoryForSelected: (chat: ChatTarget) => void;
}

/**
 * Keyed by the kind of chat: a chat of kind "board" resolves to openBoardPage, which is then
 * called with the chat's id.
 */
const PAGE_OPENERS = { dm: "openUserPage", group: "openGroupPage", board: "openBoardPage" } as const;

/** The chat draws controls without handlers; this decides what a click on any of them means. */
export function createChatClickFeature(options: ChatClickOptions) {
  const { store, layout, clickGuard, selection, deferredActions, navigation } = options;

  // Without a selected chat the action is dropped silently, so act can count on a real target.
  function withOpenChat(act: (chat: ChatTarget) => void): void {
    const chat = getSelectedTarget(store.get());
    if (chat) act(chat);
  }

  // On a mobile-like UI this opens a full page. Elsewhere it toggles: the first click opens the
  // right panel on the chat, and a second one finds the panel already there and closes it.
  function openProfile(chat: ChatTarget): void {
    if (isMobileLikeUi()) navigation[PAGE_OPENERS[chat.kind]](chat.id);
    else if (isRightPanelOnSelectedChat(store.get())) navigation.closeRightPanel();
    else navigation.openRightPanel(chat);
  }

  // Names listed here take precedence over the deferred ones, because this table is consulted
  // first.
  const directActions: Record<string, (control: HTMLElement) => void> = {
    "user-open": ({ dataset }) => asText(dataset.userId) && navigation.openUserPage(asText(dataset.userId)),
    "chat-profile-open": () => withOpenChat(openProfile),
    "chat-history-more": () => options.requestMoreHistory(),
    "chat-history-retry": () => withOpenChat(options.retryHistoryForSelected),
    "chat-selection-cancel": () => selection.clearChatSelection(),
  };

  // True means the name was found, even if the handler then had nothing to do, as with "user-open"
  // on a control without a user id. Only the default is prevented here; the event goes on
  // bubbling, unlike in the deferred paths.
  function maybeHandleDirectClick(event: MouseEvent, control: HTMLElement): boolean {
    const act = directActions[control.dataset.action ?? ""];
    if (!act) return false;
    event.preventDefault();
    act(control);
    return true;
  }

  function maybeHandleChatClick(event: MouseEvent, control: HTMLElement): void {
    const action = asOneOf(control.dataset.action, CHAT_SURFACE_DEFERRED_ACTIONS);
    if (!action) return;
    stopEvent(event);
    // The message is looked up now, while the event is being handled, and travels along with the
    // control.
    deferredActions.handleChatClick(action, control, findMessageAt(store.get(), event));
  }

  function maybeHandleSelectionBarClick(event: MouseEvent, button: HTMLElement): void {
    const action = asOneOf(button.dataset.action, CHAT_SELECTION_BAR_ACTIONS);
    if (!action) return;
    stopEvent(event);
    deferredActions.handleSelectionBarClick(action);
  }

  function onClick(event: MouseEvent): void {
    // Suppression covers message lines only, so a control outside of them still answers while the
    // guard is on.
    if (clickGuard.isChatClickSuppressed() && closestToTarget(event, MESSAGE_LINE)) {
      stopEvent(event);
      return;
    }
    if (claimMediaClick(event, options.mediaActions) || claimSelectionClick(event, options)) return;
    // The search's date field lies inside a row that has an action; cancelling its click would keep the picker shut.
    const control = closestToTarget(event, "[data-action], input, label");
    // An input or label without a data-action matches neither table, so its click keeps the
    // browser's default behaviour.
    if (control && !maybeHandleDirectClick(event, control)) maybeHandleChatClick(event, control);
  }

  function onSelectionBarClick(event: MouseEvent): void {
    // The selector passes over disabled buttons, so a click landing on one does nothing.
    const button = closestToTarget(event, "button[data-action]:not(:disabled)");
    if (button && !maybeHandleDirectClick(event, button)) maybeHandleSelectionBarClick(event, button);
  }

  function replyOnDoubleClick(event: MouseEvent): void {
    // A double click on a control is two presses of that control, not a wish to reply.
    if (isCoarsePointerUi() || clickGuard.isChatClickSuppressed() || closestToTarget(event, CONTROLS)) return;
    const clicked = findMessageAt(store.get(), event);
    // The default is prevented only if a reply did start; otherwise the double click keeps its
    // usual effect, such as selecting a word.
    if (clicked && startReply(options, clicked)) event.preventDefault();
  }

  // Call once. The browser ignores a repeated registration of onClick, but installChatSearchFields
  // makes new listeners on every call, so one Enter would then step the search twice.
  function install(): void {
    // The search footer stands below the chat's element, not inside it.
    for (const region of [layout.chat, layout.chatSearchFooter]) {
      region.addEventListener("click", onClick);
      installChatSearchFields(region, options);
    }
    layout.chat.addEventListener("dblclick", replyOnDoubleClick);
    layout.chatSelectionBar.addEventListener("click", onSelectionBarClick);
  }

  return { install };
}
