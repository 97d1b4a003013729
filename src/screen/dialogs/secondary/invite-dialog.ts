/*
 * Builds the dialog that invites one user to the rooms the current user owns, with one checkbox
 * list for groups and one for boards. Each state change redraws both lists and the warning line.
 * The ticks live only in the checkboxes and are collected at submit, so rows must survive a redraw
 * for a choice to last. The submit button, the form's submit event and the dialog frame share one
 * handler.
 */
import { buildBlock, buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { createElementCache, setChildren, setText } from "../../../core/dom/reconcile";
import { formatHandle } from "../../../core/format/labels";
import type { AppActions } from "../../../core/model/app-actions";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import { getRooms, isRoomOwner, type RoomRecord } from "../../../core/model/state/account/rooms";
import { buildDialog, createWarningLine } from "../dialog-frame";
import type { DialogView } from "../dialog-view";

function formatRoomLabel({ id, name, handle }: RoomRecord): string {
  // A room named "Команда" with id "grp-1" and no handle gives "Команда (grp-1)"; without a name
  // the bare id stands alone. The filter drops an empty handle, so no trailing space is left.
  return [name ? `${name} (${id})` : id, formatHandle(handle)].filter(Boolean).join(" ");
}

function buildRoomRow(kind: RoomKind, id: string) {
  const label = buildElement("span", { class: "invite-label" });
  const box = buildElement("input", { type: "checkbox", "data-invite-kind": kind, value: id });
  return { row: buildElement("label", { class: "row invite-row" }, [box, label]), label };
}

/** The user's own rooms of one kind. A room keeps its row, and so its tick, whatever else changes. */
function createRoomList(kind: RoomKind, emptyText: string) {
  const element = buildBlock("invite-list");
  const empty = buildBlock("modal-line modal-copy", emptyText);
  const cache = createElementCache<ReturnType<typeof buildRoomRow>>();

  function update(state: AppState): void {
    const owned = getRooms(state, kind).filter(({ id }) => isRoomOwner(state, kind, id));
    const rows = owned.map((room) => {
      // The empty dependency list keeps a row when the room's data changes, because a rebuilt row
      // would lose its tick. The name is therefore written into the kept label below and not in
      // the builder.
      const { row, label } = cache.get(room.id, [], () => buildRoomRow(kind, room.id));
      setText(label, formatRoomLabel(room));
      return row;
    });
    // Has to follow the loop above, which asks the cache for each row that is still wanted.
    cache.sweep();
    setChildren(element, rows.length > 0 ? rows : [empty]);
  }

  function tickedIds(): string[] {
    // Looks only at rows now in the list, so a room that the user has stopped owning is not sent
    // even if it was ticked.
    return [...element.querySelectorAll("input")].filter(({ checked }) => checked).map(({ value }) => value);
  }

  return { element, update, tickedIds };
}

export function renderInviteUserModal({ peer }: ModalOf<"invite_user">, actions: AppActions): DialogView {
  const { onCloseModal } = actions;
  const groups = createRoomList("group", "У вас нет чатов, где вы владелец");
  const boards = createRoomList("board", "У вас нет досок, где вы владелец");
  const onSubmit = () => actions.onInviteUser({ group: groups.tickedIds(), board: boards.tickedIds() });
  const warning = createWarningLine();
  const form = buildElement("form", { class: "modal-body", id: "invite-user-form" }, [
    buildBlock("modal-line", `Пригласить: ${peer}`),
    buildBlock(
      "modal-line modal-help",
      "Выберите чаты/доски. Приглашение придёт пользователю в ЛС как системное сообщение.",
    ),
    buildBlock("modal-line modal-section pane-section", "Чаты"),
    groups.element,
    buildBlock("modal-line modal-section pane-section", "Доски"),
    boards.element,
  ]);
  form.addEventListener("submit", (event) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    onSubmit();
  });
  const root = buildDialog({ title: "Пригласить пользователя", onClose: onCloseModal, onSubmit }, [
    form,
    warning.element,
    buildBlock(
      "modal-actions",
      buildButton("btn btn-primary", "Отправить приглашения", onSubmit),
      buildButton("btn", "Отмена", onCloseModal),
    ),
  ]);

  function update(state: AppState): void {
    for (const part of [groups, boards, warning]) part.update(state);
  }

  return { root, update, focus: () => focusElement(root) };
}
