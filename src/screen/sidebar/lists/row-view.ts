/*
 * Gathers what one chat's row shows into a flat `RowView`. `describeRow` turns the item into a
 * chat target, builds the preview from it, and lets either `describePeer` or `describeRoom` add
 * the title, presence and counts. It then adds the flags that contacts, strangers and rooms work
 * out alike: selected, pinned, muted and menu open.
 */
import { classNames } from "../../../core/dom/build-element";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import { getPeerAttentionLabel } from "../model/attention";
import { contactDisplayName } from "../model/contact-index";
import { mentionForKey } from "../model/mentions";
import { contactPresenceLine } from "../model/presence-line";
import { buildSidebarRowPreview, type SidebarRowPreview } from "../model/row-preview";
import type { SidebarModel } from "../model/sidebar-model";
import type { ChatItem, RoomItem } from "./list-plan";

interface SidebarRowFlags {
  unread: number;
  mention: boolean;
  pinned: boolean;
  muted: boolean;
  menuOpen: boolean;
}

/** Everything that a chat's row shows. */
export interface RowView extends SidebarRowPreview, SidebarRowFlags {
  title: string;
  titleClass: string;
  /** What sets this kind of row apart. */
  rowClass: string;
  /** Null for a room. */
  online: boolean | null;
  selected: boolean;
}

/** The badges may show whatever the rest of the row leaves to them. */
export type RowBadges = Omit<RowView, "title" | "titleClass" | "sub" | "selected" | "online">;

export function targetOfItem({ kind, id }: ChatItem): ChatTarget {
  // Contacts and strangers are both direct chats to the rest of the program; the kind of a room
  // passes through as it is.
  return { kind: kind === "contact" || kind === "stranger" ? "dm" : kind, id };
}

function describePeer({ state, contacts, attnSet }: SidebarModel, id: string, preview: SidebarRowPreview) {
  const contact = contacts.byId.get(id);
  // The index leaves out unread counts and may outlive a replaced `friends`, so the live entry is
  // read from the state by its position. A stranger has no contact, and `friend` stays undefined.
  const friend = contact && state.friends[contact.position];
  const title = contactDisplayName(state.profiles, friend ?? { id });
  // A title equal to the ID means that no name was found, and it is styled as an ID.
  return {
    ...preview,
    title,
    titleClass: title === id ? "row-id" : "row-name",
    rowClass: classNames("row-avatar-compact", attnSet.has(id) && "row-attn"),
    sub: preview.sub ?? (friend ? contactPresenceLine(friend, state.profiles[id]) : getPeerAttentionLabel(state, id)),
    online: friend?.online ?? false,
    unread: friend?.unread ?? 0,
    mention: false,
  };
}

/**
 * Takes the title from the item, not the state. A mention is looked for in groups, while a board's
 * flag is false without a lookup.
 */
function describeRoom(model: SidebarModel, room: RoomItem, chatKey: string, preview: SidebarRowPreview) {
  return {
    ...preview,
    title: room.label,
    titleClass: "row-label",
    rowClass: room.archived ? "row-archived" : "",
    online: null,
    unread: model.computeRoomUnread(chatKey),
    mention: room.kind === "group" && mentionForKey(model.state, chatKey),
  };
}

export function describeRow(model: SidebarModel, item: ChatItem): RowView {
  const { state, menuTarget } = model;
  const target = targetOfItem(item);
  const chatKey = conversationKey(target);
  const preview = buildSidebarRowPreview(state, target);
  // Of the three kinds of item, rooms alone carry a `label`, so its presence tells them apart.
  const chat = "label" in item ? describeRoom(model, item, chatKey, preview) : describePeer(model, item.id, preview);
  // Pins are looked up by conversation key, but mutes by the bare ID.
  return {
    ...chat,
    selected: state.selected?.kind === target.kind && state.selected.id === target.id,
    pinned: model.pinnedSet.has(chatKey),
    muted: model.isMuted(target.id),
    menuOpen: menuTarget?.kind === target.kind && menuTarget.id === target.id,
  };
}
