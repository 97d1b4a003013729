/*
 * Opens dialogs and creation pages by changing the store, and closes the mobile sidebar along the
 * way. Dialogs about an existing room first pass a check that the server can be asked and get a
 * title from the room's name. All dialogs then go through one function, while the creation pages
 * take a separate path with its own sign-in check.
 */
import { requireSignedIn } from "../../core/guards";
import type { RoomKind } from "../../core/model/chat-target";
import type { ModalOf, ModalState } from "../../core/model/dialogs/modal-state";
import { canAskServer } from "../../core/model/state/account/online";
import { findRoom } from "../../core/model/state/account/rooms";
import { withDialog } from "../../core/model/state/dialogs";
import { withCreatePage } from "../../core/model/state/navigation";
import type { Store } from "../../core/store";
import type { CreatePage } from "./submits/member-tokens";

/**
 * Callers leave out the kind, which the opener adds itself.
 */
export type OpenConfirmModal = (fields: Omit<ModalOf<"confirm">, "kind">) => void;

interface ModalOpenersOptions {
  store: Store;
  closeMobileSidebar: () => void;
  resetCreateMembers: (page: CreatePage) => void;
  /** Starts loading the member chips. */
  prepareMembersChips: () => void;
}

/** Opens the creation pages and the members, rename and confirm dialogs. */
export function createModalOpenersFeature({
  store,
  closeMobileSidebar,
  resetCreateMembers,
  prepareMembersChips,
}: ModalOpenersOptions) {
  function openDialog(modal: ModalState): void {
    closeMobileSidebar();
    // Of the dialogs opened here, only this one needs the chips; the creation pages load them on
    // their own path.
    if (modal.kind === "members_add") prepareMembersChips();
    store.set((state) => withDialog(state, modal));
  }

  // Loading of the chips starts even if the sign-in check then refuses. A refusal leaves the page,
  // the entered members and the sidebar as they were.
  function openCreatePage(page: CreatePage): void {
    prepareMembersChips();
    if (!requireSignedIn(store)) return;
    // Precedes the page change, so whatever reacts to the new page meets the members already
    // reset.
    resetCreateMembers(page);
    store.set((state) => withCreatePage(state, page));
    // Not sooner: the sidebar stays open while there is nothing behind it.
    closeMobileSidebar();
  }

  function openRoomDialog(
    kind: "members_add" | "members_remove" | "rename",
    targetKind: RoomKind,
    targetId: string,
  ): void {
    const state = store.get();
    // Returns without opening anything or setting a status here.
    if (!canAskServer(state)) return;
    // An empty name becomes null just like a missing room, and the title then falls back to the
    // id: a board b without a name gives "Доска: b".
    const currentName = findRoom(state, targetKind, targetId)?.name || null;
    const title = `${targetKind === "group" ? "Чат" : "Доска"}: ${currentName ?? targetId}`;
    const room = { targetKind, targetId, title };
    // Only the rename dialog carries the current name, which is null when there is none.
    openDialog(kind === "rename" ? { kind, ...room, currentName } : { kind, ...room });
  }

  // Goes straight to the dialog with no connection check, so a confirmation can also be opened
  // offline.
  const openConfirmModal: OpenConfirmModal = (fields) => openDialog({ kind: "confirm", ...fields });

  return {
    openGroupCreateModal: () => openCreatePage("group_create"),
    openBoardCreateModal: () => openCreatePage("board_create"),
    openMembersAddModal: (kind: RoomKind, id: string) => openRoomDialog("members_add", kind, id),
    openMembersRemoveModal: (kind: RoomKind, id: string) => openRoomDialog("members_remove", kind, id),
    openRenameModal: (kind: RoomKind, id: string) => openRoomDialog("rename", kind, id),
    openConfirmModal,
  };
}

export type ModalOpenersFeature = ReturnType<typeof createModalOpenersFeature>;
