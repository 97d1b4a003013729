import type { RoomKind } from "../../../core/model/chat-target";
import type { Contact } from "../model/contact-index";

export interface RoomItem {
  kind: RoomKind;
  id: string;
  label: string;
  archived: boolean;
}

/** A line of text between the rows. */
export interface NoteItem {
  kind: "note";
  className: string;
  text: string;
}

/** A stranger is a peer who needs attention without being a contact. */
export type ChatItem = Contact | { kind: "stranger"; id: string } | RoomItem;
export type ListItem = ChatItem | NoteItem;

/** A tab's list as plain data. Only the items that get drawn are turned into elements. */
export interface ListPlan {
  /** Always drawn in full. */
  head: readonly ListItem[];
  /** All of one height, so that a long run of them can be windowed. */
  rows: readonly ChatItem[];
  /** Stands in for the chats when neither the head nor the rows hold one. */
  emptyText?: string;
}

export const NOTHING_FOUND = "(ничего не найдено)";

export function section(text: string): NoteItem {
  return { kind: "note", className: "pane-section", text };
}
