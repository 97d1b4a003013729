/*
 * Draws three dialogs about a room: adding members, removing members and renaming. Each one
 * prepares its own field, texts, buttons and submit handler, and a shared function lays them out
 * in the same frame with a warning line. After the first drawing only the warning follows the
 * state, so what the user has typed is never overwritten by an update.
 */
import { buildBlock, buildElement, type Child } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { buildChipsField } from "../../../core/dom/fields/chips-field";
import { focusElement } from "../../../core/dom/focus";
import type { AppActions } from "../../../core/model/app-actions";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import { ROOM_NAME_MAX_LENGTH } from "../../../core/model/state/account/rooms";
import { buildDialog, createWarningLine } from "../dialog-frame";
import type { DialogView } from "../dialog-view";

const ID_PLACEHOLDER = "Например: 123-456-789, @name";

/**
 * Keyed by the kind of room being renamed; the example is shown only when the room has no current
 * name.
 */
const RENAME_TEXTS = {
  group: { label: "Новое название чата:", example: "Например, Команда" },
  board: { label: "Новое название доски:", example: "Например, Новости" },
};

interface RoomForm {
  title: string;
  /** Names the room: "Чат: Команда". */
  subject: string;
  /** Says what to type. */
  prompt: string;
  /**
   * Gets the focus and the accessible name. It must also be placed in the fields, directly or
   * inside a wrapper, or it will not appear in the dialog.
   */
  input: HTMLInputElement;
  fields: readonly Child[];
  buttons: readonly Child[];
  onSubmit: () => void;
}

function renderRoomForm(form: RoomForm, onClose: () => void): DialogView {
  const warning = createWarningLine();
  const root = buildDialog({ title: form.title, onClose, onSubmit: form.onSubmit }, [
    buildBlock("modal-line", form.subject),
    buildElement("div", { class: "modal-line modal-help", id: "room-form-prompt" }, [form.prompt]),
    ...form.fields,
    warning.element,
    buildBlock("modal-actions", ...form.buttons),
  ]);
  // Points at the id of the prompt built above, so the two strings must stay equal for a screen
  // reader to announce the prompt as the field's name.
  form.input.setAttribute("aria-labelledby", "room-form-prompt");
  // The field's content is selected on focus, so typing replaces an old name at once.
  return { root, update: warning.update, focus: () => focusElement(form.input, { select: true }) };
}

export function renderMembersAddModal(modal: ModalOf<"members_add">, actions: AppActions): DialogView {
  const { onMembersAdd, onCloseModal } = actions;
  // The wrapper goes into the layout, while the entry inside it is what takes the focus.
  const { field, entry } = buildChipsField("members_add", ID_PLACEHOLDER);
  const form = {
    title: "Добавить участников",
    subject: modal.title,
    prompt: "ID или @handle — можно вставить список; проверка выполняется на лету",
    input: entry,
    fields: [field],
    buttons: [buildButton("btn btn-primary", "Добавить", onMembersAdd), buildButton("btn", "Отмена", onCloseModal)],
    onSubmit: onMembersAdd,
  };
  return renderRoomForm(form, onCloseModal);
}

export function renderMembersRemoveModal(modal: ModalOf<"members_remove">, actions: AppActions): DialogView {
  const { onCloseModal } = actions;
  const input = buildElement("input", {
    class: "modal-input",
    id: "members-remove-input",
    type: "text",
    placeholder: ID_PLACEHOLDER,
    "data-ios-assistant": "off",
  });
  // The raw text is read at submit and passed on whole; splitting it into ids is left to the
  // action.
  const onSubmit = () => actions.onMembersRemove(input.value);
  const form = {
    title: "Удалить участников",
    subject: modal.title,
    prompt: "ID участников через пробел/запятую (удалять можно только других участников)",
    input,
    fields: [input],
    buttons: [buildButton("btn", "Отмена", onCloseModal), buildButton("btn btn-danger", "Удалить", onSubmit)],
    onSubmit,
  };
  return renderRoomForm(form, onCloseModal);
}

export function renderRenameModal(modal: ModalOf<"rename">, { onRename, onCloseModal }: AppActions): DialogView {
  const { label, example } = RENAME_TEXTS[modal.targetKind];
  const input = buildElement("input", {
    class: "modal-input",
    id: "rename-name",
    type: "text",
    placeholder: modal.currentName || example,
    maxlength: ROOM_NAME_MAX_LENGTH,
    value: modal.currentName,
  });
  // Passes the text as typed, without trimming or a check for an empty or unchanged name.
  const onSubmit = () => onRename(input.value);
  const form = {
    title: "Переименовать",
    subject: modal.title,
    prompt: label,
    input,
    fields: [input, buildBlock("modal-help", `До ${ROOM_NAME_MAX_LENGTH} символов.`)],
    buttons: [buildButton("btn", "Отмена", onCloseModal), buildButton("btn btn-primary", "Сохранить", onSubmit)],
    onSubmit,
  };
  return renderRoomForm(form, onCloseModal);
}
