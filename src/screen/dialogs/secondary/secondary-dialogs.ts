/*
 * Chooses the renderer for a secondary dialog by the kind in its modal record and returns the
 * view, which the caller then updates and focuses. Most kinds have a renderer in a neighbouring
 * module; the one for actions is small enough to live here.
 */
import { buildBlock } from "../../../core/dom/build-element";
import { focusElement } from "../../../core/dom/focus";
import type { AppActions } from "../../../core/model/app-actions";
import { buildDialog, createWarningLine } from "../dialog-frame";
import type { DialogView } from "../dialog-view";
import { renderFileSendModal } from "./file-send-dialog";
import { renderInviteUserModal } from "./invite-dialog";
import { renderReactionsModal } from "./reactions-dialog";
import { renderMembersAddModal, renderMembersRemoveModal, renderRenameModal } from "./room-dialogs";
import { renderSendScheduleModal } from "./schedule-dialog";
import type { SecondaryModal } from "./secondary-kinds";

/** Every known action is answered in its chat, so this dialog has only a warning to show. */
function renderActionModal({ onCloseModal }: AppActions): DialogView {
  const warning = createWarningLine();
  const root = buildDialog({ title: "", onClose: onCloseModal }, [warning.element, buildBlock("modal-actions")]);
  // There is no field to type in, so the dialog itself takes the focus.
  return { root, update: warning.update, focus: () => focusElement(root) };
}

/** These dialogs only draw, and hand what was typed to the submits. */
export function renderSecondaryModal(modal: SecondaryModal, actions: AppActions): DialogView {
  // There is no default branch: with strict null checks, a kind added to the union but not here
  // fails to compile, as the function could then end without a view.
  switch (modal.kind) {
    case "reactions":
      return renderReactionsModal(modal, actions);
    case "send_schedule":
      return renderSendScheduleModal(modal, actions);
    case "members_add":
      return renderMembersAddModal(modal, actions);
    case "members_remove":
      return renderMembersRemoveModal(modal, actions);
    case "rename":
      return renderRenameModal(modal, actions);
    case "file_send":
      return renderFileSendModal(modal, actions);
    case "invite_user":
      return renderInviteUserModal(modal, actions);
    case "action":
      // Only the actions are passed, because nothing in this record is drawn.
      return renderActionModal(actions);
  }
}
