import { createDebouncer } from "../../core/async/debounce";
import { isSignedInAndConnected } from "../../core/model/state/account/online";
import { HOUR_MS } from "../../core/units";
import { type CallContext, isOffered } from "./call-context";

const MEETING_TAB_MS = 2 * HOUR_MS;

/**
 * Keeps this tab connected while it is hidden, for as long as the user waits for an answer or talks:
 * otherwise nobody would tell it that the other side has hung up. A call that only rings is not worth that.
 */
export function createCallLine({ store, shownCall, closeCall, keepWhileHidden }: CallContext) {
  let isKept = false;
  /** A phone's meeting has a tab of its own, which does not tell this one when the user leaves it. */
  let callInMeetingTab: string | null = null;
  const meetingTabLimit = createDebouncer(forgetMeetingTab, MEETING_TAB_MS);

  function update(): void {
    const online = isSignedInAndConnected(store.get());
    if (!online) callInMeetingTab = null;
    const call = shownCall();
    const isOffer = call !== null && isOffered(call);
    // Whether the caller still waits can no longer be heard.
    if (isOffer && !online) closeCall(call.callId);

    const isNeeded = callInMeetingTab !== null || (call !== null && !isOffer);
    if (isNeeded === isKept) return;
    isKept = isNeeded;
    keepWhileHidden(isNeeded);
  }

  function forgetMeetingTab(): void {
    callInMeetingTab = null;
    update();
  }

  function moveToMeetingTab(callId: string): void {
    callInMeetingTab = callId;
    meetingTabLimit.schedule();
  }

  function onCallEnded(callId: string): void {
    if (callId === callInMeetingTab) forgetMeetingTab();
  }

  store.subscribe(update);

  return { moveToMeetingTab, onCallEnded };
}

export type CallLine = ReturnType<typeof createCallLine>;
