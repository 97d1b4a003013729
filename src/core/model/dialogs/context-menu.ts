/** What a menu acts on. For "message" the id is the line's index in the open conversation. */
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
}

export interface ContextMenuItem {
  /** What the action handler receives. */
  id: string;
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

export interface ContextMenuPayload {
  target: ContextMenuTarget;
  title: string;
  /** The anchor, in viewport pixels. */
  x: number;
  y: number;
  items: ContextMenuItem[];
  reactionBar?: ReactionBar;
}
