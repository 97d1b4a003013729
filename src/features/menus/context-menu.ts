/*
 * Opens the context menu: it picks the model for the target's kind, flattens the groups into one
 * list of items and stores the result as a dialog. Text selected in a message is handed over
 * beforehand and kept until the next menu is built. The target is saved with the items, so the
 * same menu can be built again later and compared with the one on screen.
 */
import type { AppState } from "../../core/model/app-state";
import type {
  ContextMenuPayload,
  ContextMenuTarget,
  MenuMessage,
  MsgContextSelection,
  OpenContextMenu,
} from "../../core/model/dialogs/context-menu";
import type { MenuItemId } from "../../core/model/dialogs/menu-items";
import { findSameMessage } from "../../core/model/message";
import { withDialog } from "../../core/model/state/dialogs";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { contactMenu, incomingRequestMenu, outgoingRequestMenu, roomMenu } from "./models/chat-menus";
import { joinGroups, type MenuModel } from "./models/menu-model";
import { messageMenu } from "./models/message-menu";
import { sidebarToolsMenu } from "./models/tools-menu";

interface ContextMenuOptions {
  store: Store;
  markUserActivity: () => void;
}

/**
 * The selection counts only for the very line it was made in; a different chat or index gives an
 * empty string.
 */
function getSelectedMessageText(selection: MsgContextSelection | null, chatKey: string, index: number): string {
  return selection?.key === chatKey && selection.idx === index ? selection.text : "";
}

function pressedMessage(
  state: AppState,
  { id, message: pressed }: ContextMenuTarget,
  selection: MsgContextSelection | null,
): MenuMessage | undefined {
  const chatKey = selectedConversationKey(state);
  const lines = state.conversations[chatKey] ?? [];
  // The pressed message is looked up again in the present lines, as it may have moved or been
  // replaced. If it is gone the index matches no line, the result is undefined, and the message
  // menu has to cope with that.
  const message = pressed && lines[findSameMessage(lines, pressed)];
  // The selection is matched against the target's id, the index at the moment of the press, and
  // not against the place just found.
  return message && { chatKey, message, selectedText: getSelectedMessageText(selection, chatKey, Number(id)) };
}

function buildMenu(state: AppState, target: ContextMenuTarget, selection: MsgContextSelection | null): MenuModel {
  const { kind, id } = target;
  switch (kind) {
    case "sidebar_tools":
      return sidebarToolsMenu(state);
    case "dm":
      return contactMenu(state, id);
    case "group":
    case "board":
      return roomMenu(state, kind, id);
    case "auth_in":
      return incomingRequestMenu(state, id);
    case "auth_out":
      return outgoingRequestMenu(state, id);
    case "message":
      return messageMenu(state, pressedMessage(state, target, selection));
    default:
      // The composer and the pinned bar build their own.
      return { title: "", groups: [] };
  }
}

/** Another device has done meanwhile what this switch or reaction in an open menu says. */
export function isSwitchedAlready(state: AppState, opened: ContextMenuPayload, itemId: MenuItemId): boolean {
  // The menu is built afresh from the present state, without a selection, to be compared with the
  // opened one.
  const { groups, reactionBar } = buildMenu(state, opened.target, null);
  // If the opened bar had 👍 active and the present one has none, "react:👍" gives true and then
  // false, so the item is out of date. For an item that is no reaction both are false.
  const [wasMine, isMine] = [opened.reactionBar, reactionBar].map((bar) => itemId === `react:${bar?.active}`);
  if (wasMine !== isMine) return true;
  // Only ids containing "_toggle" are looked up; for others both results are undefined and the
  // answer is false.
  const [offered, current] = [opened.items, joinGroups(groups)].map((menu) =>
    menu.find(({ id }) => id === itemId && id.includes("_toggle")),
  );
  // A switch shows its state in its label or icon, so a difference in either means it was flipped.
  // An item missing from one of the menus does not count as switched.
  return Boolean(offered && current) && (offered?.label !== current?.label || offered?.icon !== current?.icon);
}

/** A menu's content is fixed when it opens; its actions read the state again. */
export function createContextMenuFeature({ store, markUserActivity }: ContextMenuOptions) {
  // Shared by the two returned functions: a selection must be set before the menu it belongs to is
  // opened.
  let selection: MsgContextSelection | null = null;

  const openContextMenu: OpenContextMenu = (target, x, y) => {
    // One dialog at a time: an open one is neither replaced nor counted as user activity here.
    if (store.get().modal) return;
    markUserActivity();
    const { groups, ...menu } = buildMenu(store.get(), target, selection);
    // Cleared once the menu is built, so an old selection cannot turn up in a later menu.
    selection = null;
    // `menu` holds what the model has besides its groups, such as the title and the reaction bar.
    const payload = { ...menu, target, x, y, items: joinGroups(groups) };
    store.set((state) => withDialog(state, { kind: "context_menu", payload }));
  };

  /** Serves the next menu only. */
  function setMsgContextSelection(selected: MsgContextSelection | null): void {
    selection = selected;
  }

  return { openContextMenu, setMsgContextSelection };
}

export type ContextMenuFeature = ReturnType<typeof createContextMenuFeature>;
