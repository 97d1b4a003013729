/*
 * Guards the controls of a room and then passes the work on. A handler first checks ids,
 * connection and ownership, and a failed guard ends it early. Removing, leaving and disbanding
 * only open a confirm dialog, so their frames go out after the user agrees. Blocking and write
 * bans go straight to sendUndoableSwitch, and a refresh is sent directly. No state is held here;
 * each call reads the store afresh.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { NO_CONNECTION, requireOnline, requireThat } from "../../core/guards";
import type { RoomKind } from "../../core/model/chat-target";
import type { Send } from "../../core/model/frames/gateway-message";
import { getRoomName, isRoomOwner } from "../../core/model/state/account/rooms";
import type { Store } from "../../core/store";
import type { OpenConfirmModal } from "./modal-openers";
import { confirmDisband, confirmLeave, confirmMemberRemoval } from "./room-confirmations";
import { sendUndoableSwitch } from "./undoable-switch";

export interface RoomModerationOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  openConfirmModal: OpenConfirmModal;
  saveRoomInfo: (kind: RoomKind, roomId: string, description: string, rules: string) => void;
}

/** What the controls of a room's page do. */
export function createRoomModerationActionsFeature(options: RoomModerationOptions) {
  const { store, send, openConfirmModal, saveRoomInfo } = options;

  // An empty id stops the check before requireOnline runs, so such a call ends without a word
  // about the connection.
  function canActOn(...ids: string[]): boolean {
    return ids.every(Boolean) && requireOnline(store);
  }

  // A refusal ends up in the store's status. A room that is not in the lists is refused like one
  // owned by somebody else.
  function requireOwner(kind: RoomKind, roomId: string, refusal: string): boolean {
    return requireThat(store, isRoomOwner(store.get(), kind, roomId), refusal);
  }

  function onRoomMemberRemove(kind: RoomKind, roomId: string, memberId: string): void {
    if (!canActOn(roomId, memberId) || !requireOwner(kind, roomId, "Только владелец может удалять участников")) return;
    openConfirmModal(confirmMemberRemoval(kind, roomId, memberId));
  }

  function onBlockToggle(peer: string): void {
    if (!canActOn(peer)) return;
    // The direction comes from the current list, not from the caller: a peer already in blocked
    // gives false, which unblocks.
    const block = !store.get().blocked.includes(peer);
    // The frame is built by a function of the value so that undo can ask for the opposite one:
    // blocking sends true, its undo false.
    sendUndoableSwitch(options, {
      value: block,
      frameFor: (value) => ({ type: "block_set", peer, value }),
      message: `${block ? "Заблокировано" : "Разблокировано"}: ${peer}`,
    });
  }

  // Only groups have this switch; a call for a board is dropped silently. The value sent means
  // "forbidden", so true takes the right to write away.
  function onRoomWriteToggle(kind: RoomKind, groupId: string, memberId: string, forbid: boolean): void {
    if (kind !== "group" || !canActOn(groupId, memberId)) return;
    if (!requireOwner(kind, groupId, "Только владелец может менять права")) return;
    // Past the ownership check the current user is the owner, so comparing with selfId is enough
    // to recognise the owner here.
    if (!requireThat(store, memberId !== store.get().selfId, "Нельзя запретить писать владельцу")) return;
    sendUndoableSwitch(options, {
      value: forbid,
      frameFor: (value) => ({ type: "group_post_set", group_id: groupId, member_id: memberId, value }),
      message: `${forbid ? "Запрет писать" : "Разрешено писать"}: ${memberId}`,
    });
  }

  // Needs no ownership, as it only asks for the room's info. An empty id is reported in the
  // status, unlike in canActOn.
  function onRoomRefresh(kind: RoomKind, roomId: string): void {
    if (!requireThat(store, roomId !== "", NO_CONNECTION) || !requireOnline(store)) return;
    send(kind === "group" ? { type: "group_info", group_id: roomId } : { type: "board_info", board_id: roomId });
  }

  function onRoomLeave(kind: RoomKind, roomId: string): void {
    if (!canActOn(roomId)) return;
    // The ownership test is reversed here: an owner gets a status and no dialog, and everyone else
    // is asked to confirm.
    if (isRoomOwner(store.get(), kind, roomId)) {
      store.set({ status: `Создатель не может покинуть ${kind === "group" ? "чат" : "доску"} — удалите её` });
    } else openConfirmModal(confirmLeave(kind, roomId, getRoomName(store.get(), kind, roomId)));
  }

  function onRoomDisband(kind: RoomKind, roomId: string): void {
    if (!canActOn(roomId) || !requireOwner(kind, roomId, "Только владелец может удалить чат/доску")) return;
    // The name is looked up when the dialog opens and becomes part of its text.
    openConfirmModal(confirmDisband(kind, roomId, getRoomName(store.get(), kind, roomId)));
  }

  return {
    onRoomMemberRemove,
    onBlockToggle,
    onRoomWriteToggle,
    onRoomRefresh,
    onRoomInfoSave: saveRoomInfo,
    onRoomLeave,
    onRoomDisband,
  };
}

export type RoomModerationFeature = ReturnType<typeof createRoomModerationActionsFeature>;
