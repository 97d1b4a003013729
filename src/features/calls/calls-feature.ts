import type { CallModalState } from "../../core/model/dialogs/modal-state";
import { isCallMessageType } from "../../core/model/frames/call-frames";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { withDialogChanged } from "../../core/model/state/dialogs";
import { protectLiveWork } from "../../core/platform/updates/live-work";
import { asText } from "../../core/readers";
import { type CallsOptions, createCallContext, isOffered } from "./call-context";
import { createCallLine } from "./call-line";
import { CALL_DECLINED, CALL_ENDED, callEndLabel, IN_CALL } from "./call-texts";
import { createIncomingCalls } from "./incoming-calls";
import { createOutgoingCalls } from "./outgoing-calls";

/** The signalling of calls. The server names a meeting room and the call window joins it: no media passes here. */
export function createCallsFeature(options: CallsOptions) {
  const context = createCallContext(options);
  const { store, showToast, tabNotifier } = context;
  const line = createCallLine(context);
  const { startCall, handleCreateResult, abandonCreation } = createOutgoingCalls(context, line);
  const incoming = createIncomingCalls(context, line);
  const { handleInvite, acceptCall, declineCall, turnDown, wasAcceptedHere, forgetAccepted } = incoming;
  protectLiveWork(() => context.shownCall() !== null);

  function handleState(frame: GatewayMessage): void {
    const callId = asText(frame.call_id);
    const state = asText(frame.state);
    if (!callId) return;
    const call = context.shownCallWithId(callId);
    if (call) followState(call, state);
    if (state !== "ended") return;
    line.onCallEnded(callId);
    forgetAccepted(callId);
    if (tabNotifier.shouldShowToast(`call_end:${callId}`)) announceEnd(frame);
  }

  function followState(call: CallModalState, state: string): void {
    if (state === "ended") context.closeCall(call.callId);
    // Late news of the ringing would end the meeting that the call is in by now.
    if (state === "ringing" && call.phase !== "active") context.enterPhase(call, "ringing");
    if (state !== "active") return;
    if (!call.incoming || wasAcceptedHere(call.callId)) {
      context.enterPhase(call, "active", IN_CALL);
    } else if (call.room) {
      // It can still be joined, so it rings on.
      store.set((before) => withDialogChanged(before, call, { isUnderWay: true }));
    } else {
      // Answered on another device.
      context.closeCall(call.callId);
    }
  }

  function announceEnd(frame: GatewayMessage): void {
    const isSelf = (userId: unknown) => asText(userId) === store.get().selfId;
    const roles = { isCaller: isSelf(frame.from), bySelf: isSelf(frame.ended_by) };
    const { label, kind } = callEndLabel(asText(frame.reason), roles);
    showToast(label, { kind, timeoutMs: 7000 });
  }

  const handlers = { call_create_result: handleCreateResult, call_invite: handleInvite, call_state: handleState };

  /** Claims every call frame, a malformed one too. */
  function handleMessage(frame: GatewayMessage): boolean {
    const { type } = frame;
    if (!isCallMessageType(type)) return false;
    handlers[type](frame);
    return true;
  }

  /** Cancels, declines or ends the call, whichever its phase asks for. Answers the status that says so. */
  function hangUp(call: CallModalState): string {
    if (!call.callId) {
      abandonCreation();
      return "Звонок отменен";
    }
    if (isOffered(call)) {
      turnDown(call);
      return CALL_DECLINED;
    }
    line.leaveCall(call.callId);
    forgetAccepted(call.callId);
    return CALL_ENDED;
  }

  function closeCallModal(): void {
    const call = context.shownCall();
    if (!call) return;
    const status = hangUp(call);
    context.closeCall(call.callId);
    store.set({ status });
  }

  // A reload or a closed tab takes the meeting with it.
  window.addEventListener("pagehide", ({ persisted }) => {
    const call = context.shownCall();
    if (call && !isOffered(call) && !persisted) hangUp(call);
  });

  return { startCall, acceptCall, declineCall, closeCallModal, handleMessage };
}

export type CallsFeature = ReturnType<typeof createCallsFeature>;
