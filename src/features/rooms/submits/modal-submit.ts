/*
 * Handles the submit of two dialogs, reading the open one from the store and doing nothing if it
 * is of another kind. An invitation becomes one frame per chosen room, and a problem keeps its
 * dialog open with a message. A confirmed action is either sent as a frame or, for unpinning,
 * applied to the store alone; the confirm dialog closes in every case.
 */
import { NO_CONNECTION, requireConnected, requireSignedIn } from "../../../core/guards";
import type { RoomKind } from "../../../core/model/chat-target";
import type { OutgoingFrame, Send } from "../../../core/model/frames/gateway-message";
import { canAskServer } from "../../../core/model/state/account/online";
import { withDialogChanged, withoutDialog } from "../../../core/model/state/dialogs";
import { withoutEntry } from "../../../core/records";
import type { Store } from "../../../core/store";
import { confirmedRequest } from "./confirmed-requests";

/**
 * One group and two boards give three frames, the group's first. With nothing chosen the list is
 * empty, which the caller reports.
 */
function invitationsInto(roomIds: Record<RoomKind, string[]>, peer: string): OutgoingFrame[] {
  const members = [peer];
  return [
    ...roomIds.group.map((id): OutgoingFrame => ({ type: "group_add", group_id: id, members })),
    ...roomIds.board.map((id): OutgoingFrame => ({ type: "board_invite", board_id: id, members })),
  ];
}

/** Carries out the invite dialog and the confirm dialog. Neither waits for the server. */
export function createModalSubmitFeature({ store, send }: { store: Store; send: Send }) {
  function inviteUserSubmit(roomIds: Record<RoomKind, string[]>): void {
    const { modal } = store.get();
    if (modal?.kind !== "invite_user" || !requireSignedIn(store)) return;
    // Writes the message into the dialog itself, so it stays open and the user can correct the
    // input.
    const warn = (message: string) => store.set((state) => withDialogChanged(state, modal, { message }));
    const peer = modal.peer.trim();
    const invitations = invitationsInto(roomIds, peer);

    // The order decides which problem is shown when several apply: a blank ID first, then the
    // connection, then an empty choice.
    if (!peer) warn("Некорректный ID пользователя");
    else if (!requireConnected(store)) warn(NO_CONNECTION);
    else if (!invitations.length) warn("Выберите хотя бы один чат или доску");
    else {
      for (const invitation of invitations) send(invitation);
      const status = `Приглашения отправляются (${invitations.length}): ${peer}`;
      store.set((state) => ({ ...withoutDialog(state), status }));
    }
  }

  // Drops the chat's entry from three records and clears the selection. All of it is set together
  // with the closing of the dialog, so no state in between shows a hidden dialog with pins still
  // present.
  function unpinAll(chatKey: string): void {
    const state = store.get();
    const pinnedMessages = withoutEntry(state.pinnedMessages, chatKey);
    const pinnedMessageActive = withoutEntry(state.pinnedMessageActive, chatKey);
    const pinnedBarHidden = withoutEntry(state.pinnedBarHidden, chatKey);
    const unpinned = { pinnedMessages, pinnedMessageActive, pinnedBarHidden, chatSelection: null };
    store.set((current) => ({ ...withoutDialog(current), ...unpinned }));
  }

  function confirmSubmit(): void {
    const { modal, selfId } = store.get();
    if (modal?.kind !== "confirm") return;
    const { action } = modal;
    // Besides choosing the path, this test narrows the action to the kinds that confirmedRequest
    // accepts.
    if (action.kind !== "pinned_messages_unpin_all") {
      const [frame, status] = confirmedRequest(action);
      // If the server cannot be asked, send is not called at all. That case and a send returning
      // false both end in NO_CONNECTION, and the action is not kept for a retry.
      const isSent = canAskServer(store.get()) && send(frame);
      // Without a chat key or a signed-in user there is nothing to unpin, and the dialog just
      // closes.
      store.set((state) => ({ ...withoutDialog(state), status: isSent ? status : NO_CONNECTION }));
    } else if (action.chatKey && selfId) unpinAll(action.chatKey);
    else store.set(withoutDialog);
  }

  return { inviteUserSubmit, confirmSubmit };
}

export type ModalSubmitFeature = ReturnType<typeof createModalSubmitFeature>;
