import { closestToTarget } from "../../core/dom/event-target";
import type { AppState } from "../../core/model/app-state";
import { getSelectedChatKey } from "../../core/model/state/selected-chat";
import { asInteger } from "../../core/readers";

/** Only inside the lines: the rows of the search results carry message indexes too. */
export const MESSAGE_LINE = ".chat-lines [data-msg-idx]";

export const SELECT_TOGGLE = "button[data-action='msg-select-toggle']";

/** What answers a press by itself. */
export const CONTROLS = "button, a, input, textarea, [contenteditable]:not([contenteditable='false'])";

/** The open chat's message that an event is about, and the element that names it: a line, or a part of one. */
export function findMessageAt(state: AppState, event: Pick<Event, "target">) {
  const key = getSelectedChatKey(state);
  const element = closestToTarget(event, MESSAGE_LINE);
  const index = asInteger(element?.dataset.msgIdx) ?? -1;
  const message = state.conversations[key]?.[index];
  return element && message ? { key, index, message, element } : null;
}

/** What lies under the pointer, whichever element the event was sent to. */
export function pointedAt({ clientX, clientY }: PointerEvent): Pick<Event, "target"> {
  return { target: document.elementFromPoint(clientX, clientY) };
}

export type MessageTarget = NonNullable<ReturnType<typeof findMessageAt>>;
