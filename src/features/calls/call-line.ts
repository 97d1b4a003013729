import { createDebouncer } from "../../core/async/debounce";
import { createKeyedTimers } from "../../core/async/keyed-timers";
import { isSessionOver } from "../../core/model/state/account/online";
import { HOUR_MS } from "../../core/units";
import { type CallContext, isOffered } from "./call-context";

const MEETING_TAB_MS = 2 * HOUR_MS;
/** Long enough for the meeting's page to load, and to lead on to a sign-in page if it has one. */
const MEETING_LOADED_MS = 15_000;
/** The next call may have the same id, so the end of one counts only briefly. */
const END_KNOWN_MS = 1000;

/** Whether the tab is open and has left the blank page that it began with. */
function isShowingMeeting(tab: Window): boolean {
  try {
    return !tab.closed && tab.location.href !== "about:blank";
  } catch {
    // Another site's page does not give its address away.
    return true;
  }
}

/**
 * What a call asks of the connection. While the user waits for an answer or talks, a hidden tab stays connected:
 * otherwise nobody would tell it that the other side has hung up. A call that only rings is not worth that.
 */
export function createCallLine({ store, signal, shownCall, closeCall, keepWhileHidden }: CallContext) {
  let isKept = false;
  let wasOnline = false;
  /** Calls that the user has left, until the server says that they are over. */
  const leftCalls = new Set<string>();
  /** The news of a call's end can overtake the frame that announces the call. */
  const ended = createKeyedTimers(END_KNOWN_MS);
  /**
   * A phone's meeting has a tab of its own, which does not tell this one when the user leaves it. Its page may also cut
   * itself loose from the app, and the tab then counts as closed while the talk goes on. So only a tab that was seen with
   * its meeting is sure to have closed.
   */
  let meeting: { callId: string; tab: Window; wasSeen: boolean } | null = null;
  const meetingTabLimit = createDebouncer(forgetMeetingTab, MEETING_TAB_MS);
  const meetingSight = createDebouncer(() => {
    if (meeting) meeting.wasSeen = isShowingMeeting(meeting.tab);
  }, MEETING_LOADED_MS);

  function update(): void {
    const online = store.get().authed;
    const call = shownCall();
    // The next user must not be made to end the calls of the last one.
    if (!store.get().selfId) leftCalls.clear();
    // The end of a call can be lost with the connection. A call that rings under its id is the next one.
    if (isSessionOver(store.get()) || call?.callId === meeting?.callId) meeting = null;
    if (online && !wasOnline) repeatLeaving();
    wasOnline = online;
    if (meeting?.wasSeen) leaveClosedMeeting();
    const isOffer = call !== null && isOffered(call);
    // Whether the caller still waits can no longer be heard.
    if (isOffer && !online) closeCall(call.callId);

    const isNeeded = meeting !== null || (call !== null && !isOffer);
    if (isNeeded === isKept) return;
    isKept = isNeeded;
    keepWhileHidden(isNeeded);
  }

  function forgetMeetingTab(): void {
    meeting = null;
    update();
  }

  function moveToMeetingTab(callId: string, tab: Window): void {
    meeting = { callId, tab, wasSeen: false };
    meetingTabLimit.schedule();
    meetingSight.schedule();
    update();
  }

  function leaveCall(callId: string): void {
    leftCalls.add(callId);
    signal("call_end", callId);
  }

  /** For a user who calls again. Until the server hears of the closed tab, it refuses a new call. */
  function leaveClosedMeeting(): void {
    if (!meeting?.tab.closed) return;
    const { callId } = meeting;
    meeting = null;
    leaveCall(callId);
  }

  /** An end that was lost with the last connection would leave the user in the call, and busy for everyone else. */
  function repeatLeaving(): void {
    for (const callId of leftCalls) signal("call_end", callId);
    leftCalls.clear();
  }

  function onCallEnded(callId: string): void {
    ended.start(callId);
    leftCalls.delete(callId);
    if (callId === meeting?.callId) forgetMeetingTab();
  }

  store.subscribe(update);
  document.addEventListener("visibilitychange", update);

  return { leaveCall, moveToMeetingTab, leaveClosedMeeting, onCallEnded, hasEnded: ended.has };
}

export type CallLine = ReturnType<typeof createCallLine>;
