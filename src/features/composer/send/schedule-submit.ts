/*
 * Turns a click on either button of the schedule dialog into a refusal, a new message or a new
 * time for a waiting one. Both entry points read the open dialog from the store at the moment of
 * the click. A refusal is written into that dialog, which stays open. A new message closes the
 * dialog and goes to `sendChat`, while a waiting message has its chat line and outbox entry
 * rewritten in one store update and the outbox is then saved and drained.
 */
import type { ShowToast } from "../../../core/appearance/toast-feature";
import { CHOOSE_TIME, parseDatetimeLocal, TIME_HAS_PASSED } from "../../../core/format/time/datetime-local";
import { requireSignedIn } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { maxScheduleAheadMs, type SendChat, type SendChatOptions } from "../../../core/model/composer";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import type { ChatMessage } from "../../../core/model/message";
import { findFriend } from "../../../core/model/state/account/contacts";
import { withDialogChanged, withoutDialog } from "../../../core/model/state/dialogs";
import { withEntry } from "../../../core/records";
import type { Store } from "../../../core/store";
import { isToBeWritten, stageOf } from "../../../persistence/outbox/message-stage";
import { findEntry } from "../../../persistence/outbox/outbox-lines";
import { updateOutboxEntry } from "../../../persistence/outbox/outbox-records";
import { applyOutboxLocal } from "../../../persistence/stores/delivery-state";

export const NOT_IN_OUTBOX = "Не найдено в очереди отправки";

type ScheduleDialog = ModalOf<"send_schedule">;
/**
 * The dialog has `edit` when it moves a message that already waits, named by chat key and
 * `localId`; without it the dialog creates a new one.
 */
type WaitingMessage = NonNullable<ScheduleDialog["edit"]>;

interface ScheduleSubmitOptions {
  store: Store;
  closeModal: () => void;
  sendChat: SendChat;
  showToast: ShowToast;
  scheduleSaveOutbox: () => void;
  drainOutbox: () => void;
}

/**
 * Returns the text to show, or null when waiting for the contact is possible. The chat kind is
 * checked before the lookup, so `findFriend` gets the id of a personal chat and not of a group. A
 * contact that is not found is refused too, since there is no online status to go by.
 */
function whenOnlineRefusal(state: AppState, { edit, target }: ScheduleDialog): string | null {
  if (edit) return "Кнопка доступна только при создании нового сообщения";
  if (target.kind !== "dm") return "Доступно только в личном чате";
  const friend = findFriend(state, target.id);
  if (!friend) return "Нет статуса контакта: «когда будет онлайн» недоступно";
  return friend.online ? "Контакт уже онлайн" : null;
}

/**
 * The line in the chat and the entry in the outbox both carry `scheduleAt`, so they change
 * together, and the dialog goes in the same update.
 */
function withNewTime(state: AppState, { key, localId }: WaitingMessage, scheduleAt: number): AppState {
  // A line that had failed goes back to "queued" along with its new time, but one already marked
  // "sent" keeps that status.
  const move = (line: ChatMessage): ChatMessage =>
    line.kind === "out" && line.localId === localId
      ? { ...line, scheduleAt, status: line.status === "sent" ? "sent" : "queued" }
      : line;
  const conversations = withEntry(state.conversations, key, state.conversations[key]?.map(move));
  const outbox = updateOutboxEntry(state.outbox, key, localId, (entry) => ({ ...entry, scheduleAt }));
  return withoutDialog(applyOutboxLocal({ ...state, conversations }, outbox));
}

/** The two buttons of the schedule dialog. */
export function createScheduleSubmitFeature({
  store,
  closeModal,
  sendChat,
  showToast,
  ...outbox
}: ScheduleSubmitOptions) {
  // Does nothing when another dialog, or none, is open by now. The `kind` check also narrows the
  // type, so `submit` receives a schedule dialog.
  function submitWith(submit: (dialog: ScheduleDialog) => void): void {
    const { modal } = store.get();
    if (modal?.kind === "send_schedule" && requireSignedIn(store)) submit(modal);
  }

  function warn(dialog: ScheduleDialog, message: string): void {
    store.set((state) => withDialogChanged(state, dialog, { message }));
  }

  function sendLater(dialog: ScheduleDialog, when: Pick<SendChatOptions, "mode" | "scheduleAt">): void {
    // A missing draft becomes an explicit null. `sendChat` falls back to the composer's own reply
    // or forward when the option is undefined, so without these defaults the scheduled message
    // could pick up a reply the dialog never had.
    const { target, text, replyDraft = null, forwardDraft = null, preserveComposer } = dialog;
    // Closing comes first because `sendChat` may open a dialog of its own, such as the one for
    // signing in, and a later close would remove it.
    closeModal();
    sendChat({ ...when, target, text, replyDraft, forwardDraft, preserveComposer });
  }

  function reschedule(message: WaitingMessage, scheduleAt: number): void {
    // The entry is looked up anew on submit, because the dialog holds just its key and id. The
    // same `entry`, as it was before the change, decides about the toast below.
    const entry = findEntry(store.get(), { chatKey: message.key, localId: message.localId });
    // Its old time has come while the dialog was open.
    if (!isToBeWritten(entry)) {
      closeModal();
      showToast(NOT_IN_OUTBOX, { kind: "warn" });
      return;
    }
    store.set((state) => withNewTime(state, message, scheduleAt));
    outbox.scheduleSaveOutbox();
    outbox.drainOutbox();
    // One that was on a lost socket may have arrived, which its chat's history will tell.
    if (stageOf(entry) === "waiting") showToast("Время отправки изменено", { kind: "success" });
  }

  // The bounds are checked against the clock on submit. With the clock at 9:30:00, a choice of
  // 9:30 is refused as passed, while a time exactly at the upper limit is still accepted.
  function submitTime(dialog: ScheduleDialog, at: string): void {
    const scheduleAt = parseDatetimeLocal(at);
    if (scheduleAt === null) warn(dialog, CHOOSE_TIME);
    else if (scheduleAt <= Date.now()) warn(dialog, TIME_HAS_PASSED);
    else if (scheduleAt > Date.now() + maxScheduleAheadMs) warn(dialog, "Максимум — 365 дней вперёд");
    else if (dialog.edit) reschedule(dialog.edit, scheduleAt);
    else sendLater(dialog, { mode: "schedule", scheduleAt });
  }

  function submitWhenOnline(dialog: ScheduleDialog): void {
    const refusal = whenOnlineRefusal(store.get(), dialog);
    if (refusal) warn(dialog, refusal);
    else sendLater(dialog, { mode: "when_online" });
  }

  return {
    /** `at` is as the field writes it. */
    sendScheduleSubmit: (at: string) => submitWith((dialog) => submitTime(dialog, at)),
    sendScheduleWhenOnlineSubmit: () => submitWith(submitWhenOnline),
  };
}

export type ScheduleSubmitFeature = ReturnType<typeof createScheduleSubmitFeature>;
