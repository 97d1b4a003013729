import type { ChatMessage } from "../message";
import type { MenuItemId } from "./menu-items";

/** What a menu acts on. For "message" the id is the index that the line had when it was pressed. */
export interface ContextMenuTarget {
  kind:
    | "sidebar_tools"
    | "dm"
    | "group"
    | "board"
    | "auth_in"
    | "auth_out"
    | "message"
    | "pinned_messages"
    | "composer_send"
    | "composer_helper";
  id: string;
  /** The pressed message. Its index may have changed by the time the menu's code is here. */
  message?: ChatMessage;
}

export interface ContextMenuItem {
  /** What the action handler receives. */
  id: MenuItemId;
  label: string;
  icon?: string;
  subLabel?: string;
  /** A short trailing text, such as a size or a time. */
  meta?: string;
  danger?: boolean;
  disabled?: boolean;
  /** A divider line; the other fields are ignored. */
  separator?: boolean;
}

export interface ReactionBar {
  emojis: readonly string[];
  /** The user's own reaction to the message. */
  active: string | null;
}

/** Text selected inside a message line at the moment its menu was asked for. */
export interface MsgContextSelection {
  key: string;
  idx: number;
  text: string;
}

/** The message that a menu was opened on. Its index may change while the menu is open, so none is kept. */
export interface MenuMessage {
  chatKey: string;
  message: ChatMessage;
  selectedText: string;
}

export type OpenContextMenu = (target: ContextMenuTarget, x: number, y: number) => void;

export interface ContextMenuPayload {
  target: ContextMenuTarget;
  title: string;
  /** The anchor, in viewport pixels. */
  x: number;
  y: number;
  items: ContextMenuItem[];
  reactionBar?: ReactionBar;
  subject?: MenuMessage;
}
