/*
 * Turns clicks in the chat into changes of the message selection and answers whether the click is
 * used up. A select toggle comes first, whether or not anything is selected; other clicks count
 * only while the open chat has a selection. The message under the pointer is then handed to the
 * selection feature as an album range, a shift range or a single message.
 */
import { closestToTarget } from "../../core/dom/event-target";
import { stopEvent } from "../../core/dom/stop-event";
import { isChatMessageSelectable } from "../../core/model/message";
import { getSelectedChatKey } from "../../core/model/state/selected-chat";
import { asInteger } from "../../core/readers";
import type { Store } from "../../core/store";
import type { ChatClickGuard } from "../gestures/click-guard";
import { CONTROLS, findMessageAt, type MessageTarget, SELECT_TOGGLE } from "../gestures/message-target";
import type { ChatSelectionFeature } from "../selection/chat-selection";
import { hasChatSelection } from "../selection/selectable";

export interface SelectionClickOptions {
  store: Store;
  clickGuard: ChatClickGuard;
  selection: ChatSelectionFeature;
}

function selectAt(selection: ChatSelectionFeature, { key, index, message, element }: MessageTarget, extend: boolean) {
  const albumStart = asInteger(element.dataset.msgGroupStart);
  const albumEnd = asInteger(element.dataset.msgGroupEnd);
  // Read before the anchor is moved below. Shift-clicking 9 with the anchor at 4 adds 4 to 9, and
  // the next shift click starts from 9.
  const anchor = extend ? selection.getChatSelectionAnchorIdx() : null;
  // An album goes first, so a shift click on one toggles its own range and ignores the anchor.
  // Index 0 is valid, hence the tests against null.
  if (albumStart !== null && albumEnd !== null) selection.toggleChatSelectionRange(key, albumStart, albumEnd);
  else if (anchor !== null) selection.addChatSelectionRange(key, anchor, index);
  else selection.toggleChatSelection(key, message);
  selection.setChatSelectionAnchorIdx(index);
}

/** Answers whether the click ends here. While messages are selected, the chat's other buttons do nothing. */
export function claimSelectionClick(
  event: MouseEvent,
  { store, clickGuard, selection }: SelectionClickOptions,
): boolean {
  const state = store.get();
  const clicked = findMessageAt(state, event);

  if (closestToTarget(event, SELECT_TOGGLE)) {
    if (clickGuard.isMsgSelectToggleClickSuppressed()) stopEvent(event);
    else if (clicked && isChatMessageSelectable(clicked.message)) {
      stopEvent(event);
      selectAt(selection, clicked, event.shiftKey);
    }
    // Also true when nothing was toggled, so a click on a toggle never reaches the code below.
    return true;
  }

  if (!hasChatSelection(state, getSelectedChatKey(state))) return false;
  // The event is not stopped here, unlike a click on the message itself.
  if (closestToTarget(event, `${CONTROLS}, select, audio, video`)) return true;
  if (!clicked) return false;
  stopEvent(event);
  // A click on a "sys" message ends here too, but selects nothing.
  if (clicked.message.kind !== "sys") selectAt(selection, clicked, event.shiftKey);
  return true;
}
