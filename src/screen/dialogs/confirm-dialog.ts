/*
 * Builds a question from its modal state: the message, a cancel button and a confirm button, set
 * in the common frame. Enter shares its callback with the confirm button and Escape with the
 * cancel button, so a key and a click have the same effect.
 */
import { buildBlock, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { focusElement } from "../../core/dom/focus";
import type { ModalOf } from "../../core/model/dialogs/modal-state";
import { buildDialog } from "./dialog-frame";
import type { DialogView } from "./dialog-view";

interface ConfirmActions {
  onConfirm: () => void;
  onCancel: () => void;
}

export function renderConfirmModal(modal: ModalOf<"confirm">, { onConfirm, onCancel }: ConfirmActions): DialogView {
  // An empty label falls back like a missing one: without `confirmLabel` the button reads
  // «Удалить» in danger and «ОК» otherwise.
  const { title, message, confirmLabel, cancelLabel, danger } = modal;
  // The frame spreads these attributes after its own, so this role replaces its default.
  const frame = {
    title,
    className: classNames("modal-confirm", danger && "modal-confirm-danger"),
    attributes: { role: danger ? "alertdialog" : "dialog", "data-confirm-tone": danger ? "danger" : "default" },
    onClose: onCancel,
    onSubmit: onConfirm,
  };
  const root = buildDialog(frame, [
    buildBlock("modal-line modal-copy", message),
    buildBlock(
      "modal-actions modal-actions-confirm",
      buildButton("btn btn-secondary", cancelLabel || "Отмена", onCancel),
      buildButton(
        danger ? "btn btn-danger" : "btn btn-primary",
        confirmLabel || (danger ? "Удалить" : "ОК"),
        onConfirm,
      ),
    ),
  ]);
  // The dialog itself takes the focus, so that Enter confirms at once without sitting on either button.
  return { root, focus: () => focusElement(root) };
}
