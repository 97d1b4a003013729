// The chat host's listeners that the first screen can do without; loaded apart from the start-up code.

import { oncePerFrame } from "../../core/async/next-frame";
import { closestToTarget } from "../../core/dom/event-target";
import type { AppLayout } from "../../core/layout/app-layout";
import { hasSelectedTarget } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { hasActiveStickyBottom, isChatAtEnd, setStickyBottom, stickToBottom } from "../scroll/sticky-bottom";
import { CHAT_RENDERED_EVENT, getShownChatKey } from "../scroll/viewport-runtime";
import { installVoiceEnd } from "../voice/voice-playback";
import { installComposerInsets } from "./composer-insets";
import { installEdgeSwipeGuard } from "./edge-swipe-guard";
import { installMediaListeners, syncExistingMediaState } from "./media-state";

/**
 * These are raw inputs and not scroll events, because a scroll event does not tell whether the
 * user or the code moved the chat.
 */
const SCROLL_INPUT_EVENTS = ["wheel", "touchstart", "touchmove", "pointerdown"];
const SCROLL_KEYS = new Set(["ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End", " ", "Spacebar"]);

export interface ChatHostEventsOptions {
  store: Store;
  layout: AppLayout;
  scheduleChatJumpVisibility: () => void;
  scheduleAutoFetchVisiblePreviews: () => void;
  scheduleViewportReadUpdate: () => void;
  markUserChatScroll: (event: Event) => void;
}

/**
 * Key presses with a modifier belong to shortcuts, and in a field a space or an arrow edits the
 * text, so neither counts as scrolling.
 */
function isScrollKey(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return false;
  const typing = closestToTarget(event, "input, textarea, [contenteditable]");
  return SCROLL_KEYS.has(event.key) && !typing;
}

function installUserScrollMarks({ store, layout, markUserChatScroll }: ChatHostEventsOptions): void {
  for (const type of SCROLL_INPUT_EVENTS) layout.chatHost.addEventListener(type, markUserChatScroll, { passive: true });
  // Listens on the window because the focus may be outside the chat host when a key scrolls it.
  // Without a selected chat there is nothing to mark.
  window.addEventListener("keydown", (event) => {
    if (isScrollKey(event) && hasSelectedTarget(store.get())) markUserChatScroll(event);
  });
}

/**
 * Settles the scroll position after content or the composer changed size. A chat at its end is
 * stuck there again, and then the read state and the jump button are refreshed. Otherwise the
 * position stays as it is, and a stickiness that is still active is switched off so that it cannot
 * pull the user down.
 */
function reglue(options: ChatHostEventsOptions): void {
  const { chatHost } = options.layout;
  const key = getShownChatKey(chatHost);
  if (!key) return;
  if (!isChatAtEnd(chatHost, key)) {
    if (hasActiveStickyBottom(chatHost, key)) setStickyBottom(chatHost, key, false);
    return;
  }
  stickToBottom(chatHost, key);
  options.scheduleViewportReadUpdate();
  options.scheduleChatJumpVisibility();
}

export function installChatHostDeferredEvents(options: ChatHostEventsOptions): void {
  const { layout } = options;
  const { chatHost } = layout;
  // Media loads, composer resizes and redraws share this one schedule, so several of them in a
  // frame lead to a single reglue.
  const scheduleChatStickyResize = oncePerFrame(() => reglue(options)).schedule;

  function syncMedia(): void {
    const changed = syncExistingMediaState(chatHost);
    options.scheduleAutoFetchVisiblePreviews();
    if (changed) scheduleChatStickyResize();
  }

  installMediaListeners(chatHost, scheduleChatStickyResize);
  installVoiceEnd(options.store);
  installUserScrollMarks(options);
  installComposerInsets(layout, scheduleChatStickyResize);
  installEdgeSwipeGuard(chatHost);
  chatHost.addEventListener(CHAT_RENDERED_EVENT, syncMedia);
  // These listeners are installed late, so media already drawn may have loaded before them. This
  // first call catches up, and later redraws repeat it.
  syncMedia();
}
