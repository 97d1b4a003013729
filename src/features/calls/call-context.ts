import type { ShowToast } from "../../core/appearance/toast-feature";
import type { CallModalState, CallMode } from "../../core/model/dialogs/modal-state";
import type { CallFrame } from "../../core/model/frames/call-frames";
import type { GatewayMessage, Send } from "../../core/model/frames/gateway-message";
import { withDialogChanged, withoutDialog } from "../../core/model/state/dialogs";
import type { TabNotifier } from "../../core/model/tab-notifier";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { CALL_WAITS, IN_CALL } from "./call-texts";
import { createMediaPreflight } from "./media-preflight";

export interface CallsOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  tabNotifier: Pick<TabNotifier, "shouldShowToast" | "shouldShowSystemNotification">;
  /** Lets this tab hold the connection while it is hidden. */
  keepWhileHidden: (needed: boolean) => void;
}

type CallSignal = Exclude<CallFrame["type"], "call_create">;

export const acceptActionId = (callId: string) => `call_accept:${callId}`;

/** Whether the user is being called and has not answered here. */
export function isOffered({ incoming, phase }: CallModalState): boolean {
  return incoming === true && phase === "ringing";
}

/** What placing and answering a call have in common. The open dialog is the only record of a call. */
export function createCallContext(options: CallsOptions) {
  const { store, send, showToast } = options;

  /** Answers whether the signal left. */
  function signal(type: CallSignal, callId: string): boolean {
    return store.get().authed && send({ type, call_id: callId });
  }

  function shownCall(): CallModalState | null {
    const { modal } = store.get();
    return modal?.kind === "call" ? modal : null;
  }

  function shownCallWithId(callId: string): CallModalState | null {
    const call = shownCall();
    return call?.callId === callId ? call : null;
  }

  /** Takes the call off the screen, with the toast that offers to answer it and its status line. Nothing is sent. */
  function closeCall(callId: string): void {
    const call = shownCallWithId(callId);
    if (!call) return;
    store.set((state) => {
      const isOffer = state.toast?.actions.some(({ id }) => id === acceptActionId(callId));
      const isCallStatus = [call.title, CALL_WAITS, IN_CALL].includes(state.status);
      return { ...withoutDialog(state), ...(isOffer && { toast: null }), ...(isCallStatus && { status: "" }) };
    });
  }

  function enterPhase(call: CallModalState, phase: CallModalState["phase"], status = store.get().status): void {
    store.set((state) => ({ ...withDialogChanged(state, call, { phase, phaseAt: Date.now() }), status }));
  }

  return {
    ...options,
    signal,
    enterPhase,
    shownCall,
    shownCallWithId,
    closeCall,
    preflightCallMedia: createMediaPreflight(showToast),
    warnNotConfigured: () => showToast("Звонки не настроены (нет meet URL)", { kind: "warn", timeoutMs: 7000 }),
  };
}

export type CallContext = ReturnType<typeof createCallContext>;

/** The fields with which the server describes a call, to its caller and to those it rings. */
export function readCallDetails(frame: GatewayMessage) {
  const room = asText(frame.room);
  const mode: CallMode = asText(frame.mode) === "audio" ? "audio" : "video";
  const address: Pick<CallModalState, "room" | "to"> = room ? { room } : { to: asText(frame.to) || null };
  return { callId: asText(frame.call_id), roomName: asText(frame.room_name), mode, ...address };
}
