/*
 * Turns what the add, remove and rename dialogs hold into frames. Each submit makes sure that its
 * own dialog is the one open and that the user is signed in, reports an empty entry inside the
 * dialog, and only then checks the connection. `warn` touches nothing but the dialog's message,
 * while `submit` also sets the status and then watches the store, so that a progress message does
 * not outlive the session it belongs to.
 */
import { splitMemberTokens } from "../../../core/format/input/form-text";
import { requireConnected, requireSignedIn } from "../../../core/guards";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import type { OutgoingFrame, Send } from "../../../core/model/frames/gateway-message";
import { ROOM_NAME_MAX_LENGTH } from "../../../core/model/state/account/rooms";
import { withDialogChanged } from "../../../core/model/state/dialogs";
import type { Store } from "../../../core/store";
import { describeUnresolved, type MembersChips } from "./member-tokens";

const NO_MEMBERS_ENTERED = "Введите хотя бы один ID или @handle";

const ADD_PROGRESS = {
  group: { message: "Отправляем приглашения…", status: "Приглашения отправляются…" },
  board: { message: "Добавляем участников…", status: "Добавление участников…" },
};
const REMOVE_PROGRESS = { message: "Удаляем участников…", status: "Удаление участников…" };
const RENAME_PROGRESS = { message: "Сохраняем…", status: "Переименование…" };

type RoomDialog = ModalOf<"members_add" | "members_remove" | "rename">;

interface RoomMembersOptions {
  store: Store;
  send: Send;
  membersChips: MembersChips;
}

/** Sends what the members and rename dialogs hold. They stay open until the server's result closes them. */
export function createRoomMembersSubmitFeature({ store, send, membersChips }: RoomMembersOptions) {
  function warn(dialog: RoomDialog, message: string): void {
    store.set((state) => withDialogChanged(state, dialog, { message }));
  }

  function submit(dialog: RoomDialog, frame: OutgoingFrame, { message, status }: typeof REMOVE_PROGRESS): void {
    send(frame);
    store.set((state) => ({ ...withDialogChanged(state, dialog, { message }), status }));
    forgetProgressOnceLost();
  }

  /** The answer can be lost with the connection, and the dialog would claim for good that the server is at work. */
  function forgetProgressOnceLost(): void {
    // Read after `submit` has written the progress message, because the condition below compares
    // modals by identity and has to start from the one that carries it.
    const { modal, authed } = store.get();
    // Signed out already, the condition below would hold from the start, so there is nothing to
    // wait for.
    if (!authed) return;
    store.once(
      (state) => state.modal !== modal || !state.authed,
      () => store.set((state) => (modal ? withDialogChanged(state, modal, { message: undefined }) : state)),
    );
  }

  function addMembers(dialog: RoomDialog, tokens: string[]): void {
    // A frame goes out only for a resolution that is ok. Otherwise the dialog explains what stands
    // in the way, and nothing is sent.
    const resolution = membersChips.resolveMembersAddTokensForSubmit(tokens);
    if (resolution.ok) {
      submit(dialog, membersFrame(dialog, "add", resolution.members), ADD_PROGRESS[dialog.targetKind]);
      return;
    }
    warn(dialog, describeUnresolved(resolution));
    if (resolution.reason === "pending") membersChips.drainMembersAddLookups();
  }

  function membersAddSubmit(): void {
    const { modal } = store.get();
    if (modal?.kind !== "members_add" || !requireSignedIn(store)) return;
    // The entry is consumed before the tokens are read, since the list is read once and would lack
    // whatever the entry adds later.
    membersChips.consumeMembersAddEntry(true);
    const tokens = membersChips.getMembersAddTokens();
    if (!tokens.length) warn(modal, NO_MEMBERS_ENTERED);
    else if (requireConnected(store)) addMembers(modal, tokens);
  }

  function membersRemoveSubmit(entered: string): void {
    const { modal, selfId } = store.get();
    if (modal?.kind !== "members_remove" || !requireSignedIn(store)) return;
    // Repeated tokens collapse and the user's own ID is dropped: with `selfId` "9", the tokens
    // "7", "7", "9" leave ["7"]. If only the own ID was entered, the list is empty and the dialog
    // asks for members.
    const members = [...new Set(splitMemberTokens(entered))].filter((id) => id !== selfId);
    if (!members.length) warn(modal, NO_MEMBERS_ENTERED);
    else if (requireConnected(store)) submit(modal, membersFrame(modal, "remove", members), REMOVE_PROGRESS);
  }

  function renameSubmit(entered: string): void {
    const { modal } = store.get();
    if (modal?.kind !== "rename" || !requireSignedIn(store)) return;
    const name = entered.trim();
    // Both checks work on the trimmed name, so blanks alone count as empty and surrounding blanks
    // do not use up the allowed length.
    if (!name) warn(modal, "Введите название");
    else if (name.length > ROOM_NAME_MAX_LENGTH) warn(modal, "Название слишком длинное");
    else if (requireConnected(store)) submit(modal, renameFrame(modal, name), RENAME_PROGRESS);
  }

  return { membersAddSubmit, membersRemoveSubmit, renameSubmit };
}

export type RoomMembersSubmitFeature = ReturnType<typeof createRoomMembersSubmitFeature>;

/**
 * The kind decides both the prefix of the type and the field that carries the ID: adding to a
 * group gives `group_add` with `group_id`, adding to a board `board_add` with `board_id`.
 */
function membersFrame({ targetKind, targetId }: RoomDialog, verb: "add" | "remove", members: string[]): OutgoingFrame {
  return targetKind === "group"
    ? { type: `group_${verb}`, group_id: targetId, members }
    : { type: `board_${verb}`, board_id: targetId, members };
}

function renameFrame({ targetKind, targetId }: RoomDialog, name: string): OutgoingFrame {
  return targetKind === "group"
    ? { type: "group_rename", group_id: targetId, name }
    : { type: "board_rename", board_id: targetId, name };
}
