import { createDebouncer } from "../../../core/async/debounce";
import {
  armClickSuppression,
  consumeClickSuppression,
  NO_CLICK_SUPPRESSION,
} from "../../../core/dom/click-suppression";
import { stopEvent } from "../../../core/dom/stop-event";
import type { Store } from "../../../core/store";

const LONG_PRESS_MS = 520;
const PRESS_DRIFT_PX = 12;
const CLICK_SUPPRESSION_MS = 2000;
const SEND_BUTTON = ["composer_send", "send"] as const;

interface SendButtonMenuOptions {
  store: Store;
  openSendMenu: (x: number, y: number) => void;
}

/** A right click or a long press on the send button opens the send menu. */
export function createSendButtonMenuFeature({ store, openSendMenu }: SendButtonMenuOptions) {
  let pressedAt = { x: 0, y: 0 };
  let suppression = NO_CLICK_SUPPRESSION;

  const longPress = createDebouncer(() => {
    suppression = armClickSuppression(suppression, ...SEND_BUTTON, CLICK_SUPPRESSION_MS);
    openSendMenu(pressedAt.x, pressedAt.y);
  }, LONG_PRESS_MS);

  function startPress({ button, clientX, clientY }: PointerEvent): void {
    if (button !== 0 || store.get().modal) return;
    pressedAt = { x: clientX, y: clientY };
    longPress.schedule();
  }

  function cancelWhenDrifting({ clientX, clientY }: PointerEvent): void {
    if (Math.max(Math.abs(clientX - pressedAt.x), Math.abs(clientY - pressedAt.y)) > PRESS_DRIFT_PX) longPress.cancel();
  }

  function bind(sendButton: HTMLElement): void {
    sendButton.addEventListener("contextmenu", (event) => {
      event.preventDefault();
      openSendMenu(event.clientX, event.clientY);
    });
    sendButton.addEventListener("pointerdown", startPress);
    sendButton.addEventListener("pointermove", cancelWhenDrifting);
    sendButton.addEventListener("pointerup", longPress.cancel);
    sendButton.addEventListener("pointercancel", longPress.cancel);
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
