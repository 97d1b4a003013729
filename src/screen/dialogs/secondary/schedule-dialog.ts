/*
 * Asks when a message should be sent. The time field is filled once, at opening, with a value
 * inside the allowed range, and its text is handed over unparsed at submit. Later state changes
 * touch only the warning and the row of buttons, so a time that the user has picked stays.
 */
import { buildBlock, buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { setChildren } from "../../../core/dom/reconcile";
import { ellipsize } from "../../../core/format/ellipsize";
import { formatDatetimeLocal } from "../../../core/format/time/datetime-local";
import type { AppActions } from "../../../core/model/app-actions";
import type { AppState } from "../../../core/model/app-state";
import { maxScheduleAheadMs, SUGGESTED_SCHEDULE_DELAY_MS } from "../../../core/model/composer";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import { isOfflineContact } from "../../../core/model/state/account/online";
import { clamp } from "../../../core/numbers";
import { MINUTE_MS } from "../../../core/units";
import { buildDialog, createWarningLine } from "../dialog-frame";
import type { DialogView } from "../dialog-view";

type ScheduleModal = ModalOf<"send_schedule">;

const MIN_AHEAD_MS = MINUTE_MS;
const PREVIEW_MAX_LENGTH = 96;

function formatPreview(text: string): string {
  // A text of nothing but spaces falls back to the general word, so the quote is never blank.
  const preview = text.trim() || "Сообщение";
  return ellipsize(preview, PREVIEW_MAX_LENGTH);
}

function buildTimeInput(suggestedAt: number | undefined): HTMLInputElement {
  // One reading of the clock serves the value and both limits, so they agree. The limits do not
  // move while the dialog stays open.
  const now = Date.now();
  const earliest = now + MIN_AHEAD_MS;
  const latest = now + maxScheduleAheadMs;
  // Opened at 10:00, a suggestion 30 seconds ahead becomes 10:01, one 400 days ahead becomes the
  // latest time allowed, and a missing one becomes 11:00.
  return buildElement("input", {
    class: "modal-input",
    id: "send-schedule-at",
    type: "datetime-local",
    value: formatDatetimeLocal(clamp(suggestedAt ?? now + SUGGESTED_SCHEDULE_DELAY_MS, earliest, latest)),
    min: formatDatetimeLocal(earliest),
    max: formatDatetimeLocal(latest),
  });
}

export function renderSendScheduleModal(modal: ScheduleModal, actions: AppActions): DialogView {
  const { onSendScheduleWhenOnline, onCloseModal } = actions;
  const input = buildTimeInput(modal.suggestedAt);
  const onSubmit = () => actions.onSendSchedule(input.value);
  const warning = createWarningLine();
  const cancel = buildButton("btn btn-secondary", "Отмена", onCloseModal);
  const whenOnline = buildButton("btn btn-secondary", "Когда будет онлайн", onSendScheduleWhenOnline);
  const confirm = buildButton("btn btn-primary", modal.confirmLabel || "Запланировать", onSubmit);
  const buttons = buildBlock("modal-actions modal-actions-compose");
  const title = modal.title || "Запланировать отправку";
  const frame = { title, className: "modal-send-schedule", onClose: onCloseModal, onSubmit };
  const root = buildDialog(frame, [
    buildBlock(
      "modal-body",
      buildBlock("modal-line modal-quote", formatPreview(modal.text)),
      buildElement("label", { class: "modal-label", for: input.id }, ["Дата и время"]),
      input,
      buildBlock("modal-help", "Максимум — 365 дней вперёд."),
    ),
    warning.element,
    buttons,
  ]);

  function update(state: AppState): void {
    warning.update(state);
    // Checked on each state, so the button goes when the contact comes online. An edit of an
    // already scheduled message never offers it.
    const canWaitForPeer = !modal.edit && isOfflineContact(state, modal.target);
    // The same three button elements are reused each time; only the middle one comes and goes.
    setChildren(buttons, [cancel, canWaitForPeer && whenOnline, confirm]);
  }

  return { root, update, focus: () => focusElement(input) };
}
