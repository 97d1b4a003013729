import type { MessageTarget } from "../gestures/message-target";

// Known at start-up, so that a click can be claimed before the module that serves it has been fetched.

export const CHAT_SURFACE_DEFERRED_ACTIONS = [
  "modal-react-set",
  "modal-react-picker",
  "msg-react-add",
  "msg-react-more",
  "msg-react",
  "chat-pinned-hide",
  "chat-pinned-list",
  "chat-pinned-jump",
  "chat-pinned-prev",
  "chat-pinned-next",
  "chat-search-open",
  "chat-search-close",
  "chat-search-prev",
  "chat-search-next",
  "chat-search-date-clear",
  "chat-search-filter",
  "chat-search-results-toggle",
  "chat-search-result",
  "auth-accept",
  "auth-decline",
  "auth-cancel",
  "group-invite-accept",
  "group-invite-decline",
  "group-invite-block",
  "group-join-accept",
  "group-join-decline",
  "board-invite-accept",
  "board-invite-decline",
  "board-invite-block",
  "file-accept",
  "file-download",
  "file-retry",
] as const;

export const CHAT_SELECTION_BAR_ACTIONS = [
  "chat-selection-forward",
  "chat-selection-copy",
  "chat-selection-download",
  "chat-selection-send-now",
  "chat-selection-delete",
  "chat-selection-pin",
] as const;

export type DeferredChatAction = (typeof CHAT_SURFACE_DEFERRED_ACTIONS)[number];
export type SelectionBarAction = (typeof CHAT_SELECTION_BAR_ACTIONS)[number];

/** `clicked` is the message at the time of the click: by now, its line may have been drawn anew. */
export type ActionHandler = (element: HTMLElement, clicked: MessageTarget | null) => void;
