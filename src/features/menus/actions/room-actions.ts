/*
 * Builds the menu actions for groups and boards. A menu target first passes a filter on its kind;
 * the owner's items then check ownership against the present state before they act. Renaming and
 * member changes open their own dialogs, while clearing, disbanding and leaving open a
 * confirmation that carries the action to run. Nothing is sent to the server from here.
 */
import { requireThat } from "../../../core/guards";
import type { RoomKind } from "../../../core/model/chat-target";
import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import { getRoomName, isRoomOwner } from "../../../core/model/state/account/rooms";
import { confirmDisband, confirmLeave } from "../../rooms/room-confirmations";
import type { MenuServices, ServerActions } from "./menu-services";

type RoomAction = (kind: RoomKind, id: string) => void;

/**
 * Keyed by room kind, so one action can serve both kinds with fitting words. `place` is in the
 * case that the sentence in `clear` needs.
 */
const TEXTS = {
  group: {
    place: "чате",
    disband: "Удалить чат",
    afterDisbanding: "Это удалит чат для всех участников. Действие необратимо.",
    afterLeaving: "Вы перестанете получать сообщения из этого чата.",
  },
  board: {
    place: "доске",
    disband: "Удалить доску",
    afterDisbanding: "Это удалит доску для всех участников. Действие необратимо.",
    afterLeaving: "Вы перестанете видеть обновления этой доски.",
  },
};

/**
 * Narrows the target's kind for the type checker as well as at run time; a target of another kind
 * is ignored.
 */
function onRoom(act: RoomAction) {
  return ({ kind, id }: ContextMenuTarget) => {
    if (kind === "group" || kind === "board") act(kind, id);
  };
}

type Services = Pick<
  MenuServices,
  "store" | "openMembersAddModal" | "openMembersRemoveModal" | "openRenameModal" | "openConfirmModal"
>;

/** What the menu of a group or a board asks of the server. */
export function roomActions({ store, openConfirmModal, ...services }: Services) {
  /** The room may have changed hands since its menu opened. */
  function asOwner(refusal: string, act: RoomAction) {
    return onRoom((kind, id) => {
      // The test runs when the item is chosen and not when the factory is called, so it sees the
      // present owner. `requireThat` gets the refusal text to use when the test fails.
      if (requireThat(store, isRoomOwner(store.get(), kind, id), refusal)) act(kind, id);
    });
  }

  // One handler serves both kinds, as the kind travels with the target; the rename items are built
  // separately because their refusals differ.
  const addMembers = asOwner("Только владелец может добавлять участников", services.openMembersAddModal);
  const removeMembers = asOwner("Только владелец может удалять участников", services.openMembersRemoveModal);

  // The room's name is read when the dialog opens, so a recent rename shows. The action carries
  // the room's id without its kind.
  const clear = asOwner("Только владелец может очистить историю", (kind, roomId) =>
    openConfirmModal({
      title: "Очистить историю (для всех)?",
      message: `Удалить всю историю в ${TEXTS[kind].place} «${getRoomName(store.get(), kind, roomId)}» для всех участников?`,
      confirmLabel: "Очистить",
      danger: true,
      action: { kind: "room_clear", roomId },
    }),
  );

  // The order of the spread matters: `message` and `confirmLabel` come after it and replace any
  // that `confirmDisband` returns.
  const disband = onRoom((kind, id) =>
    openConfirmModal({
      ...confirmDisband(kind, id, getRoomName(store.get(), kind, id)),
      message: TEXTS[kind].afterDisbanding,
      confirmLabel: TEXTS[kind].disband,
    }),
  );

  // Here only the message is replaced; the button's label stays whatever `confirmLeave` gives.
  const leave = onRoom((kind, id) =>
    openConfirmModal({
      ...confirmLeave(kind, id, getRoomName(store.get(), kind, id)),
      message: TEXTS[kind].afterLeaving,
    }),
  );

  return {
    group_rename: asOwner("Только владелец может переименовать чат", services.openRenameModal),
    board_rename: asOwner("Только владелец может переименовать доску", services.openRenameModal),
    group_add_members: addMembers,
    board_add_members: addMembers,
    group_remove_members: removeMembers,
    board_remove_members: removeMembers,
    room_clear: clear,
    group_disband: disband,
    board_disband: disband,
    group_leave: leave,
    board_leave: leave,
  } satisfies Partial<ServerActions>;
}
