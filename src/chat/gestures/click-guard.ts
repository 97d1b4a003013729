import { createDeadline } from "../../core/dom/gestures/deadline";

/** The click that ends a gesture must not act as well: gestures arm these deadlines, the click routing asks them. */
export function createChatClickGuard(chat: HTMLElement) {
  const [lines, toggles] = [createDeadline(), createDeadline()];
  // The browser reports the click of a gesture before the next press, so from there on every click is meant.
  for (const { end } of [lines, toggles]) chat.addEventListener("pointerdown", end, { capture: true });

  return {
    suppressChatClickFor: lines.arm,
    isChatClickSuppressed: lines.isAhead,
    suppressMsgSelectToggleClickFor: toggles.arm,
    isMsgSelectToggleClickSuppressed: toggles.isAhead,
  };
}

export type ChatClickGuard = ReturnType<typeof createChatClickGuard>;
