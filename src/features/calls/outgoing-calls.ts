/*
 * Carries a call from the click through its creation to ringing. The start is checked, media is
 * preflighted and the start is checked again; then a "creating" dialog opens and the request goes
 * out under a fresh local id. That id is the shared state: the server's result, the no-answer
 * timer and abandonCreation all work through it, and one creation can be pending at a time.
 */
import { createDebouncer } from "../../core/async/debounce";
import { formatTargetLabel } from "../../core/format/labels";
import { NO_CONNECTION } from "../../core/guards";
import type { ChatTarget } from "../../core/model/chat-target";
import type { CallModalState, CallMode } from "../../core/model/dialogs/modal-state";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { canAskServer } from "../../core/model/state/account/online";
import { withDialog, withoutDialog } from "../../core/model/state/dialogs";
import { getMeetBaseUrl } from "../../core/platform/network/endpoints";
import { asFlag, asPositiveInteger, asText } from "../../core/readers";
import { createAbandonedCreations } from "./abandoned-creations";
import { type CallContext, readCallDetails } from "./call-context";
import type { CallLine } from "./call-line";
import { CALL_WAITS, callErrorText, formatCallTitle } from "./call-texts";
import { buildMeetUrl } from "./meet-url";

const NO_ANSWER_MS = 9000;

const CREATING_STATUS = { audio: "Аудиозвонок…", video: "Видеозвонок…" };

type CallDetails = ReturnType<typeof readCallDetails>;

/** Either the chat to call, or a way to tell the user why there is none. */
type StartCheck = { target: ChatTarget } | { explain?: () => void };

/**
 * Joins the time with 32 random bits, padded to eight hex digits: 255 becomes "000000ff". Two
 * calls made in the same millisecond thus still get different ids in practice.
 */
function newCallLocalId(): string {
  const digits = Math.floor(Math.random() * 2 ** 32).toString(16);
  return `call-${Date.now()}-${digits.padStart(8, "0")}`;
}

/**
 * The room wins when both are set. Null means that neither is named.
 */
function calledChat({ room, to }: CallDetails): ChatTarget | null {
  if (room) return { kind: "group", id: room };
  return to ? { kind: "dm", id: to } : null;
}

/** Placing a call, from the click until it rings. */
export function createOutgoingCalls(context: CallContext, line: CallLine) {
  const { store, send, showToast, tabNotifier, signal } = context;
  const abandoned = createAbandonedCreations();
  // The local id of the creation that awaits its result, and null when there is none. While it is
  // set, no other call can be started.
  let pendingCallLocalId: string | null = null;

  // Giving up remembers the id before it is cleared, so that a success that comes after these nine
  // seconds can still be ended on the server.
  const noAnswerTimer = createDebouncer(() => {
    abandonCreation();
    failCreation("Не удалось начать звонок (нет ответа). Попробуйте ещё раз");
  }, NO_ANSWER_MS);

  // The first obstacle found decides what the user is told. An open dialog gives an empty answer,
  // so the click is ignored without a word. The explanations are returned as functions, and
  // nothing is shown until the caller runs one.
  function checkCanStartCall(chat: ChatTarget | null): StartCheck {
    const { modal, page } = store.get();
    const toast = (...args: Parameters<typeof showToast>) => ({ explain: () => showToast(...args) });
    if (modal) return {};
    if (!canAskServer(store.get())) return toast(NO_CONNECTION, { kind: "warn", timeoutMs: 5000 });
    if (!getMeetBaseUrl()) return { explain: context.warnNotConfigured };
    if (!chat || page !== "main") return { explain: () => store.set({ status: "Выберите контакт или чат" }) };
    if (chat.kind === "board") return toast("Звонки на досках пока недоступны", { kind: "warn", timeoutMs: 6000 });
    if (pendingCallLocalId) return toast("Звонок уже создаётся…", { kind: "info", timeoutMs: 4000 });
    return { target: chat };
  }

  /** Calls the chat in which the button was pressed, whichever is open by the time that the call can begin. */
  async function startCall(mode: CallMode, chat = store.get().selected): Promise<void> {
    const before = checkCanStartCall(chat);
    if (!("target" in before)) return before.explain?.();
    if (!(await context.preflightCallMedia(mode))) return;
    // The permission prompt may have stood open for long.
    const after = checkCanStartCall(chat);
    // A dialog may have opened or the connection may have gone during the wait, so the first check
    // no longer counts. A failure found here is not explained.
    if ("target" in after) createCall(after.target, mode);
  }

  function createCall({ kind, id }: ChatTarget, mode: CallMode): void {
    const localId = newCallLocalId();
    // Set before the request goes out, since handleCreateResult drops a result whose id is not the
    // pending one.
    pendingCallLocalId = localId;
    // The server has yet to name the call and its room, so both stay empty until its result is
    // read.
    const details = { callId: "", roomName: "", mode, ...(kind === "dm" ? { to: id } : { room: id }) };
    store.set((state) => ({ ...withDialog(state, outgoingCall(details, "creating")), status: CREATING_STATUS[mode] }));
    noAnswerTimer.schedule();
    line.leaveClosedMeeting();
    const address = kind === "dm" ? { peer: id } : { room: id };
    if (send({ type: "call_create", mode, local_id: localId, ...address })) return;
    // The request did not go out, so the creation is settled without being remembered as
    // abandoned: no result is expected for it.
    settleCreation();
    failCreation("Не удалось начать звонок (ошибка соединения)");
  }

  function outgoingCall(details: CallDetails, phase: CallModalState["phase"]): CallModalState {
    const state = store.get();
    const title = formatCallTitle(state, calledChat(details), details.mode);
    return { kind: "call", ...details, from: state.selfId ?? "", title, phase, phaseAt: Date.now() };
  }

  // Clears the id and the timer together; a timer left running would report a failure for a
  // creation that already has its outcome.
  function settleCreation(): void {
    pendingCallLocalId = null;
    noAnswerTimer.cancel();
  }

  // For a creation that is given up while the server may still carry it out. With nothing pending,
  // no id is remembered.
  function abandonCreation(): void {
    if (pendingCallLocalId) abandoned.remember(pendingCallLocalId);
    settleCreation();
  }

  // Checks the phase first, so a late failure does not close a call that has moved on or a dialog
  // of another kind.
  function closeCreatingDialog(): void {
    if (context.shownCall()?.phase === "creating") store.set(withoutDialog);
  }

  function failCreation(text: string): void {
    closeCreatingDialog();
    showToast(text, { kind: "warn", timeoutMs: 8000 });
  }

  // Sorts a result by its local id: an abandoned one is cleaned up, the pending one moves the
  // dialog on, and others are ignored.
  function handleCreateResult(frame: GatewayMessage): void {
    const localId = asText(frame.local_id);
    const ok = asFlag(frame.ok);
    const details = readCallDetails(frame);
    // The server made a call that nobody here waits for any more, so it is told to end it. This
    // comes before the pending check, which would return first, as an abandoned id is no longer
    // pending.
    if (abandoned.take(localId) && ok && details.callId) signal("call_end", details.callId);
    if (localId !== pendingCallLocalId) return;

    settleCreation();
    if (!ok) failCreation(callErrorText(asText(frame.reason), asPositiveInteger(frame.limit)));
    else if (line.hasEnded(details.callId)) closeCreatingDialog();
    else if (details.callId && details.roomName) ring(details);
  }

  // Without a meeting address the caller has nowhere to wait, so the call is ended on the server
  // and the dialog closed instead of ringing.
  function ring(details: CallDetails): void {
    if (!buildMeetUrl(details.roomName, details.mode)) {
      context.warnNotConfigured();
      signal("call_end", details.callId);
      closeCreatingDialog();
      return;
    }
    store.set((state) => ({ ...withDialog(state, outgoingCall(details, "ringing")), status: CALL_WAITS }));
    // The dialog already rings by now, so a refusal here skips just the toast. The key holds the
    // call id, which keeps one call's toast apart from another's.
    if (!tabNotifier.shouldShowToast(`call_ringing:${details.callId}`)) return;
    const target = calledChat(details);
    const text = target ? `Вызываем: ${formatTargetLabel(store.get(), target)}` : "Вызываем…";
    showToast(text, { kind: "info", timeoutMs: 6000 });
  }

  return { startCall, handleCreateResult, abandonCreation };
}
