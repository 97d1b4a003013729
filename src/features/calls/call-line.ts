import { createDebouncer } from "../../core/async/debounce";
import { createKeyedTimers } from "../../core/async/keyed-timers";
import { isSessionOver } from "../../core/model/state/account/online";
import { HOUR_MS } from "../../core/units";
import { type CallContext, isOffered } from "./call-context";

const MEETING_TAB_MS = 2 * HOUR_MS;
/** For so long a call that only rings keeps a hidden tab connected. A dead connection, or some servers, never end it. */
const MAX_RINGING_MS = 45_000;
/** The next call may have the same id, so the end of one counts only briefly. */
const END_KNOWN_MS = 1000;

/**
 * What a call asks of the connection. A hidden tab stays connected for it: otherwise nobody would tell it that the other
 * side has hung up, and a call that still rings would be over for both.
 */
export function createCallLine({ store, signal, shownCall, closeCall, keepWhileHidden }: CallContext) {
  let isKept = false;
  let wasOnline = false;
  /** Calls that the user has left, until the server says that they are over. */
  const leftCalls = new Set<string>();
  /** The news of a call's end can overtake the frame that announces the call. */
  const ended = createKeyedTimers(END_KNOWN_MS);
  const ringing = createDebouncer(update, MAX_RINGING_MS);
  /**
   * A phone's meeting has a tab of its own, which does not tell this one when the user leaves it. A page that cuts itself
   * loose from the app makes the tab count as closed while the talk goes on, so that alone ends no call.
   */
  let meeting: { callId: string; tab: Window } | null = null;
  const meetingTabLimit = createDebouncer(() => {
    // Some talk for longer.
    if (meeting?.tab.closed === false) meetingTabLimit.schedule();
    else forgetMeetingTab();
  }, MEETING_TAB_MS);

  function update(): void {
    const online = store.get().authed;
    const call = shownCall();
    // The next user must not be made to end the calls of the last one.
    if (!store.get().selfId) leftCalls.clear();
    // The end of a call can be lost with the connection. A call that rings under its id is the next one.
    if (isSessionOver(store.get()) || call?.callId === meeting?.callId) meeting = null;
    if (online && !wasOnline) repeatLeaving();
    wasOnline = online;
    const isOffer = call !== null && isOffered(call);
    // Whether the caller still waits can no longer be heard.
    if (isOffer && !online) {
      closeCall(call.callId);
      return;
    }

    const isNeeded = meeting !== null || (call !== null && (!isOffer || ringing.isPending()));
    if (isNeeded === isKept) return;
    isKept = isNeeded;
    keepWhileHidden(isNeeded);
  }

  function forgetMeetingTab(): void {
    meeting = null;
    update();
  }

  /** Counts once the call has left the screen. */
  function moveToMeetingTab(callId: string, tab: Window): void {
    meeting = { callId, tab };
    meetingTabLimit.schedule();
  }

  function leaveCall(callId: string): void {
    leftCalls.add(callId);
    signal("call_end", callId);
  }

  /** For a user who calls again. Until the server hears of the closed tab, it refuses a new call. */
  function leaveClosedMeeting(): void {
    if (!meeting?.tab.closed) return;
    leaveCall(meeting.callId);
    meeting = null;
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

  const onRing = () => ringing.schedule();
  return { leaveCall, moveToMeetingTab, leaveClosedMeeting, onRing, onCallEnded, hasEnded: ended.has };
}

export type CallLine = ReturnType<typeof createCallLine>;
