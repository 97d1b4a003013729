import { requireOnline } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import type { ContextMenuPayload, MenuMessage } from "../../../core/model/dialogs/context-menu";
import type { MenuItemId } from "../../../core/model/dialogs/menu-items";
import { findSameMessage } from "../../../core/model/message";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { NOT_IN_OUTBOX } from "../../composer/send/schedule-submit";
import { isSwitchedAlready } from "../context-menu";
import { chatActions } from "./chat-actions";
import { helperActions, sendActions } from "./composer-actions";
import { contactActions } from "./contact-actions";
import { folderActions } from "./folder-actions";
import type { DeviceActions, MenuServices, MessageActions, ServerActions } from "./menu-services";
import { changeActions } from "./message/change-actions";
import { pinActions, pinnedListActions } from "./message/pin-actions";
import { reactionActions } from "./message/reaction-actions";
import { readingActions } from "./message/reading-actions";
import { replyActions } from "./message/reply-actions";
import { roomActions } from "./room-actions";
import { toolsActions } from "./tools-actions";

/** These keep their menu open until the clipboard has answered. */
const COPYING_ITEMS: readonly MenuItemId[] = ["copy_id", "msg_copy"];

/** The menu's message as it is now; null when it is gone or its chat is no longer open. */
function refresh(state: AppState, subject: MenuMessage | undefined): MenuMessage | null {
  if (subject?.chatKey !== selectedConversationKey(state)) return null;
  const lines = state.conversations[subject.chatKey] ?? [];
  const message = lines[findSameMessage(lines, subject.message)];
  return message ? { ...subject, message } : null;
}

function handles<Name extends string>(actions: Record<Name, unknown>, name: string): name is Name {
  return Object.hasOwn(actions, name);
}

/** Carries out the item chosen in the open menu, whoever built that menu. */
export function createContextMenuActionsFeature(services: MenuServices) {
  const { store, closeModal } = services;
  const onMessage: MessageActions = {
    ...reactionActions(services),
    ...replyActions(services),
    ...readingActions(services),
    ...pinActions(services),
    ...changeActions(services),
  };
  const onDevice: DeviceActions = {
    ...pinnedListActions(services),
    ...helperActions(services),
    ...toolsActions(services),
    ...folderActions(services),
    ...chatActions(services),
  };
  const onServer: ServerActions = { ...contactActions(services), ...roomActions(services) };
  const onSendDraft = sendActions(services);

  /** The chosen action, bound to what it needs from the menu: closing forgets the send menu's draft. */
  function prepare(itemId: MenuItemId, { target, subject }: ContextMenuPayload): () => unknown {
    const [name = "", argument = ""] = itemId.split(":");
    if (handles(onMessage, name)) {
      const current = refresh(store.get(), subject);
      // It has arrived under this menu, which does not offer yet to delete it for everybody. Hidden, it could never be.
      const isTooLate = name === "msg_delete_local" && subject?.message.id === null && current?.message.id;
      if (isTooLate) return () => services.showToast(NOT_IN_OUTBOX, { kind: "warn" });
      return () => current && onMessage[name](current, argument);
    }
    if (handles(onSendDraft, name)) {
      const captured = services.getSendMenuDraft();
      return () => {
        const draft = captured ?? services.buildSendMenuDraftFromComposer(store.get());
        if (draft) onSendDraft[name](draft, argument);
      };
    }
    if (handles(onDevice, name)) return () => onDevice[name](target, argument);
    if (handles(onServer, name)) return () => requireOnline(store) && onServer[name](target, argument);
    throw new Error(`Nothing answers the menu item ${itemId}`);
  }

  async function handleContextMenuAction(itemId: MenuItemId): Promise<void> {
    const { modal } = store.get();
    if (modal?.kind !== "context_menu") return;
    const act = isSwitchedAlready(store.get(), modal.payload, itemId) ? () => {} : prepare(itemId, modal.payload);
    // Under a menu no chat counts as open and no other dialog may appear, so the menu goes first.
    if (!COPYING_ITEMS.includes(itemId)) closeModal();
    await act();
    if (store.get().modal === modal) closeModal();
  }

  return { handleContextMenuAction };
}
