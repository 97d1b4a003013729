import { formatSenderLabel, formatTargetLabel } from "../../core/format/labels";
import { NO_CONNECTION } from "../../core/guards";
import type { CallModalState } from "../../core/model/dialogs/modal-state";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { withDialog } from "../../core/model/state/dialogs";
import { isCoarsePointerUi, isPhoneWidth } from "../../core/platform/device/device-traits";
import { openNewTab } from "../../core/platform/network/open-url";
import { asRecord, asText } from "../../core/readers";
import { raiseSystemNotification } from "../../realtime/notifier/alerts";
import { openTabChannel } from "../../realtime/tab-channel";
import { acceptActionId, type CallContext, isOffered, readCallDetails } from "./call-context";
import type { CallLine } from "./call-line";
import { CALL_DECLINED, CALL_WAITS, formatIncomingCallTitle } from "./call-texts";
import { buildMeetUrl } from "./meet-url";

const CHANNEL_NAME = "tolvira_calls_bus_v1";
const TAB_BLOCKED = "Браузер заблокировал новую вкладку. Используйте кнопку «Открыть отдельно».";

/** Being called: ringing, answering and declining. */
export function createIncomingCalls(context: CallContext, line: CallLine) {
  const { store, showToast, tabNotifier, signal, shownCallWithId, closeCall } = context;
  /** The call that has had its answer, and whether this tab has joined it. */
  let accepted: { callId: string; here: boolean } | null = null;

  // Every tab of the user rings. After one has answered, a "no" from another would end the call.
  const otherTabs = openTabChannel(CHANNEL_NAME, (data) => {
    const { userId, callId } = asRecord(data);
    if (asText(userId) !== store.get().selfId) return;
    accepted = { callId: asText(callId), here: false };
    closeCall(accepted.callId);
  });

  /** Only the tab that answered may switch the microphone on. */
  const wasAcceptedHere = (callId: string): boolean => accepted?.callId === callId && accepted.here;

  function forgetAccepted(callId: string): void {
    if (accepted?.callId === callId) accepted = null;
  }

  // Without a connection nobody tells of the end of a call that a phone has in another tab, and the next call may have
  // the same id.
  store.subscribe(() => {
    if (accepted && !store.get().authed && !shownCallWithId(accepted.callId)) accepted = null;
  });

  function handleInvite(frame: GatewayMessage): void {
    const details = readCallDetails(frame);
    const { callId, roomName, mode, room } = details;
    const from = asText(frame.from);
    if (!callId || !roomName || !from) return;
    signal("call_invite_ack", callId);
    // The server still rings, so it has not heard of the answer: that was lost with the connection. Whether the user still
    // talks is certain only while this window shows the call.
    if (wasAcceptedHere(callId) && shownCallWithId(callId)?.roomName === roomName) {
      signal("call_accept", callId);
      stopRinging(callId, true);
    }
    if (accepted?.callId === callId || line.hasEnded(callId)) return;

    const shown = context.shownCall();
    const title = formatIncomingCallTitle(store.get(), from, mode, room);
    const call: CallModalState = {
      kind: "call",
      ...details,
      from,
      title,
      incoming: true,
      phase: "ringing",
      phaseAt: Date.now(),
    };
    if (!shown) ring(call);
    else if (shown.callId === callId) store.set((state) => withDialog(state, { ...shown, ...call }));
    else signal("call_reject", callId);
  }

  function ring(call: CallModalState): void {
    const { callId, title } = call;
    notifyOfCall(call);
    if (!buildMeetUrl(call.roomName, call.mode)) {
      rejectUnconfigured(callId);
      return;
    }
    line.onRing();
    store.set((state) => ({ ...withDialog(state, call), status: title }));
    if (!tabNotifier.shouldShowToast(`call_invite_toast:${callId}`)) return;
    const actions = [
      { id: acceptActionId(callId), label: "Принять", primary: true, onClick: () => void acceptCall(callId) },
      { id: `call_decline:${callId}`, label: "Отклонить", onClick: () => declineCall(callId) },
    ];
    showToast(title, { kind: "info", timeoutMs: 12_000, actions });
  }

  function notifyOfCall({ callId, from, room }: CallModalState): void {
    const state = store.get();
    const chat = room ? `room:${room}` : `dm:${from}`;
    const body = room
      ? `Чат: ${formatTargetLabel(state, { kind: "group", id: room })}`
      : `От: ${formatSenderLabel(state, from)}`;
    const notification = { title: "Толвира: звонок", body, tag: `tolvira:${chat}` };
    raiseSystemNotification(tabNotifier, `call_invite:${chat}:${callId}`, notification);
  }

  function rejectUnconfigured(callId: string): void {
    context.warnNotConfigured();
    signal("call_reject", callId);
    closeCall(callId);
  }

  async function acceptCall(callId: string): Promise<void> {
    const offered = shownCallWithId(callId);
    if (!offered || !isOffered(offered)) return;
    const url = buildMeetUrl(offered.roomName, offered.mode);
    if (!url) return rejectUnconfigured(callId);
    if (!(await context.preflightCallMedia(offered.mode))) return;

    // The caller may have hung up while the permission prompt was open.
    const call = shownCallWithId(callId);
    if (!call) return;
    if (!signal("call_accept", callId)) return showToast(NO_CONNECTION, { kind: "warn", timeoutMs: 5000 });
    stopRinging(callId, true);
    if ((isPhoneWidth() || isCoarsePointerUi()) && moveToNewTab(callId, url)) return;
    context.enterPhase(call, "active", CALL_WAITS);
  }

  /** A phone gives the meeting a tab of its own. Answers whether the browser allowed one. */
  function moveToNewTab(callId: string, url: string): boolean {
    const tab = openNewTab(url);
    if (!tab) {
      showToast(TAB_BLOCKED, { kind: "warn", timeoutMs: 7000 });
      return false;
    }
    line.moveToMeetingTab(callId, tab);
    closeCall(callId);
    showToast("Звонок открыт в новой вкладке", { kind: "success", timeoutMs: 6000 });
    return true;
  }

  function stopRinging(callId: string, here: boolean): void {
    accepted = { callId, here };
    otherTabs.post({ userId: store.get().selfId, callId });
  }

  /** The user may be in a group's call on another device, where a "no" from here would end it. */
  function turnDown({ callId, isUnderWay }: CallModalState): void {
    if (isUnderWay) stopRinging(callId, false);
    else signal("call_reject", callId);
  }

  function declineCall(callId: string): void {
    const offered = shownCallWithId(callId);
    if (!offered || !isOffered(offered)) return;
    turnDown(offered);
    closeCall(callId);
    showToast(CALL_DECLINED, { kind: "info", timeoutMs: 5000 });
  }

  return { handleInvite, acceptCall, declineCall, turnDown, wasAcceptedHere, forgetAccepted };
}
