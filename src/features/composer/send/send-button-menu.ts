import {
  armClickSuppression,
  consumeClickSuppression,
  NO_CLICK_SUPPRESSION,
} from "../../../core/dom/gestures/click-suppression";
import { createLongPress } from "../../../core/dom/gestures/long-press";
import { stopEvent } from "../../../core/dom/stop-event";
import type { Store } from "../../../core/store";

const CLICK_SUPPRESSION_MS = 2000;
const SEND_BUTTON = ["composer_send", "send"] as const;

interface SendButtonMenuOptions {
  store: Store;
  openSendMenu: (x: number, y: number) => void;
}

/** A right click or a long press on the send button opens the send menu. */
export function createSendButtonMenuFeature({ store, openSendMenu }: SendButtonMenuOptions) {
  let suppression = NO_CLICK_SUPPRESSION;

  function onPress({ clientX, clientY }: PointerEvent) {
    // The click that ended the last press may never have reached the button.
    suppression = NO_CLICK_SUPPRESSION;
    if (store.get().modal) return null;
    return () => {
      suppression = armClickSuppression(suppression, ...SEND_BUTTON, CLICK_SUPPRESSION_MS);
      openSendMenu(clientX, clientY);
    };
  }

  function bind(sendButton: HTMLElement): void {
    sendButton.addEventListener("contextmenu", (event) => {
      event.preventDefault();
      openSendMenu(event.clientX, event.clientY);
    });
    createLongPress(sendButton, onPress, { withMouse: true }).installEventListeners();
  }

  /** Swallows the click that ends a long press, and answers whether this was it. */
  function consumeSuppressedSendClick(event: Event): boolean {
    const { suppressed, state } = consumeClickSuppression(suppression, ...SEND_BUTTON);
    suppression = state;
    if (suppressed) stopEvent(event);
    return suppressed;
  }

  return { bind, consumeSuppressedSendClick };
}
