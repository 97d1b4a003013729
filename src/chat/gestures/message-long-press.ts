/*
 * Handles a hold in two moments. At the press it decides whether there is a message to hold, and
 * when the hold completes it looks that message up again, since its index may have changed or it
 * may be gone. Scrolling can cancel the hold, and the returned clearLongPress lets another gesture
 * do so too.
 */
import { createLongPress } from "../../core/dom/gestures/long-press";
import { createListenerSet } from "../../core/dom/listener-set";
import { isWherePut } from "../scroll/sticky-bottom";
import { locateHeldMessage } from "../selection/held-message";
import { hasChatSelection } from "../selection/selectable";
import type { MessageGestureOptions } from "./gesture-options";
import { findMessageAt } from "./message-target";

const CLICK_SUPPRESSION_MS = 1200;

/** A finger or a pen held on a message opens its menu. */
export function createMessageLongPressFeature({ store, layout, clickGuard, openContextMenu }: MessageGestureOptions) {
  const longPress = createLongPress(layout.chat, (event) => {
    const pressed = findMessageAt(store.get(), event);
    if (!pressed || hasChatSelection(store.get(), pressed.key)) return null;

    return () => {
      // Armed before the lookup, so the click of the lifted finger is held back even when no menu
      // opens.
      clickGuard.suppressChatClickFor(CLICK_SUPPRESSION_MS);
      const place = locateHeldMessage(store.get(), pressed);
      if (!place || place.message.kind === "sys") return;
      const { index, message } = place;
      openContextMenu({ kind: "message", id: String(index), message }, event.clientX, event.clientY);
    };
  });

  const listeners = createListenerSet((signal) => {
    longPress.installEventListeners();
    const onScroll = () => isWherePut(layout.chatHost) || longPress.clearLongPress();
    layout.chatHost.addEventListener("scroll", onScroll, { capture: true, signal });
  }, longPress.dispose);

  return { ...listeners, clearLongPress: longPress.clearLongPress };
}
