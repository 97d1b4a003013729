import { createDeadline } from "../../core/dom/gestures/deadline";

/** The click that ends a gesture must not act as well: gestures arm these deadlines, the click routing asks them. */
export function createChatClickGuard() {
  const [lines, toggles] = [createDeadline(), createDeadline()];
  return {
    suppressChatClickFor: lines.arm,
    isChatClickSuppressed: lines.isAhead,
    suppressMsgSelectToggleClickFor: toggles.arm,
    isMsgSelectToggleClickSuppressed: toggles.isAhead,
  };
}

export type ChatClickGuard = ReturnType<typeof createChatClickGuard>;
