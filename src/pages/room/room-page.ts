/*
 * Builds the page of a room once and then updates it in place. Each state is turned into one view
 * by `getRoomView`, which feeds the root's attributes, the identity row and the cards. The room id
 * on the root is shared state: buttons from `roomButton` read it when pressed, so they need no
 * rebuilding when another room comes on show.
 */
import { buildBlock } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { setAttribute, setDisabled } from "../../core/dom/reconcile";
import { NO_LABEL } from "../../core/format/labels";
import { buildPage, focusUnlessNarrow } from "../../core/layout/page-frame";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState } from "../../core/model/app-state";
import type { RoomKind } from "../../core/model/chat-target";
import { buildHeadPicture, createIdentityRow } from "../cards";
import { createAboutCard } from "./about-card";
import { createInviteLinkCard, createRolesCard, createRoomFactsCard } from "./fact-cards";
import { createMediaCard } from "./media-card";
import { createInvitationCard, createManagementCard } from "./membership-cards";
import { createJoinRequestsCard, createMembersCard } from "./people-cards";
import type { RoomPageOptions } from "./room-options";
import { getRoomView, NO_LINK, ROOM_TEXTS, type RoomButtonMaker } from "./room-view";

/** One page serves one kind of room, and shows whichever room of that kind the state names. */
export function createRoomPage(kind: RoomKind, options: RoomPageOptions): PageHandle {
  // `root` is declared further down. That works because the handler reads it only on a press,
  // after the page has been built.
  const roomButton: RoomButtonMaker = (classes, text, act) =>
    buildButton(classes, text, () => {
      // With no room on show the id is empty and the press does nothing, even if a card has left
      // its button enabled.
      if (root.dataset.roomId) act(root.dataset.roomId);
    });
  const identity = createIdentityRow(buildHeadPicture(ROOM_TEXTS[kind].avatar));
  // The order here is the order of the cards on the page.
  const cards = [
    createRoomFactsCard(kind),
    createRolesCard(),
    createInviteLinkCard(roomButton),
    createInvitationCard(kind, options, roomButton),
    createJoinRequestsCard(options),
    createMediaCard(options.onOpenFiles),
    createAboutCard(kind, options, roomButton),
    createMembersCard(options),
    createManagementCard(kind, options, roomButton),
  ];
  const openButton = roomButton("btn btn-primary", "Открыть чат", options.onOpenChat);
  const refreshButton = roomButton("btn", "Обновить", (id) => options.onRefresh(kind, id));
  const root = buildPage({ classes: "page-profile page-room", title: ROOM_TEXTS[kind].word }, [
    buildBlock("profile-card profile-head", identity.root),
    ...cards.map((card) => card.root),
    buildBlock("page-actions page-actions-pinned", openButton, refreshButton),
  ]);

  function renderRoomPage(state: AppState): void {
    const view = getRoomView(state, kind);
    const { id, room, handle } = view;
    // Must follow the view on each update, or the buttons would act on the room shown before.
    setAttribute(root, "data-room-id", id);
    setAttribute(root, "data-room-handle", handle);
    // The fallbacks use `||`, so an empty name gives way too: an unnamed room "r" is headed "r",
    // and with no room at all the placeholder label stands.
    identity.update({
      target: { kind, id },
      avatarsRev: state.avatarsRev,
      name: room?.name || id || NO_LABEL,
      handle: handle || NO_LINK,
      id,
    });
    // Cards are updated even when there is no room or no record of it, so each must cope with an
    // undefined `room`.
    for (const card of cards) card.update(view);
    setDisabled(openButton, !id);
    setDisabled(refreshButton, !id);
  }

  return { root, update: renderRoomPage, focus: () => focusUnlessNarrow(openButton) };
}
