/*
 * Offers the steps by which a viewer enters or leaves a room: answering an invitation, joining,
 * leaving or disbanding. Both cards create all their buttons up front, choosing callbacks by room
 * kind, and on each update show what fits the viewer's present relation to the room. Between them
 * they avoid offering two ways in at once: an open invitation hides the plain join button.
 */
import { buildBlock } from "../../core/dom/build-element";
import { setDisabled, setHidden, setText } from "../../core/dom/reconcile";
import { getSenderLabel, NO_LABEL } from "../../core/format/labels";
import type { RoomKind } from "../../core/model/chat-target";
import { buildCard, buildFactValue, type Section } from "../cards";
import type { RoomPageOptions } from "./room-options";
import { ROOM_TEXTS, type RoomButtonMaker, type RoomView } from "./room-view";

/**
 * Hides and disables together, so a button that is not offered cannot be pressed by other means
 * either.
 */
function offer(button: HTMLButtonElement, isOffered: boolean): void {
  setHidden(button, !isOffered);
  setDisabled(button, !isOffered);
}

export function createInvitationCard(
  kind: RoomKind,
  options: RoomPageOptions,
  roomButton: RoomButtonMaker,
): Section<RoomView> {
  const isGroup = kind === "group";
  const text = buildFactValue("profile-text");
  const buttons = [
    roomButton("btn btn-primary", "Принять", isGroup ? options.onGroupInviteAccept : options.onBoardInviteJoin),
    roomButton("btn", "Отклонить", isGroup ? options.onGroupInviteDecline : options.onBoardInviteDecline),
  ];
  // Starts hidden, so no empty invitation shows before the first update.
  const root = buildCard("Приглашение", [text, buildBlock("profile-actions", ...buttons)], "hidden");

  function update({ state, invite, isMember }: RoomView): void {
    // A viewer who is already a member has nothing to answer, even while the invitation is still
    // in the state.
    const isOpen = invite !== undefined && !isMember;
    setText(text, invite ? `От: ${getSenderLabel(state, invite.from)}` : NO_LABEL);
    setHidden(root, !isOpen);
    // The buttons are disabled along with the card, not merely hidden inside it.
    for (const button of buttons) setDisabled(button, !isOpen);
  }

  return { root, update };
}

export function createManagementCard(
  kind: RoomKind,
  options: RoomPageOptions,
  roomButton: RoomButtonMaker,
): Section<RoomView> {
  const texts = ROOM_TEXTS[kind];
  const join = roomButton("btn btn-primary", texts.join, kind === "group" ? options.onGroupJoin : options.onBoardJoin);
  const leave = roomButton("btn", texts.leave, (id) => options.onLeave(kind, id));
  const disband = roomButton("btn btn-danger", texts.disband, (id) => options.onDisband(kind, id));
  const root = buildCard("Управление", [buildBlock("profile-actions", join, leave, disband)]);

  function update({ id, invite, isMember, isOwner }: RoomView): void {
    // An invited guest gets no join button, since the invitation card has its own way to accept.
    // An empty id means that no room is open.
    const mayJoin = id !== "" && !isMember && !invite;
    offer(join, mayJoin);
    // An owner is not offered to leave, but to disband the room instead.
    offer(leave, isMember && !isOwner);
    offer(disband, isOwner);
    // For an invited guest, or with no room open, the card would have no button to show, so it
    // goes as a whole.
    setHidden(root, !mayJoin && !isMember);
  }

  return { root, update };
}
