/*
 * Lists the people of a room: its members with badges and actions, and, for a group's owner, the
 * requests to join. Each person is first reduced to a flat record of plain values, which serves
 * both to draw the row and to decide whether the row drawn before can stay. Rows come from a cache
 * keyed by person, so an unchanged row keeps its element and its click handlers while the list
 * around it changes. The members card also skips an update when none of its inputs changed.
 */
import { renderAvatar } from "../../chat/avatar";
import { buildBlock, buildElement, type Child, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { createElementCache, setHidden } from "../../core/dom/reconcile";
import { formatHandle, getSenderLabel } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import { findFriend } from "../../core/model/state/account/contacts";
import { createChangeDetector } from "../../core/same-inputs";
import { getStoredAvatar } from "../../persistence/avatars/avatar-store";
import type { Section } from "../cards";
import { buildRowTexts, createListCard } from "./list-card";
import type { RoomPageOptions } from "./room-options";
import type { RoomView } from "./room-view";

const ROW_BUTTON = "btn btn-small";

/**
 * A loaded profile comes before the friend list as the source of the handle, and without a handle
 * the id is shown. `picture` is not read when the row is built; it is in the record so that a new
 * avatar changes the values compared by the cache and the row is drawn again.
 */
function resolveMemberLabel(state: AppState, id: string) {
  const known = state.profiles[id] ?? findFriend(state, id);
  return {
    id,
    label: getSenderLabel(state, id),
    secondLine: formatHandle(known?.handle) || `ID: ${id}`,
    picture: getStoredAvatar("dm", id),
  };
}

type Person = ReturnType<typeof resolveMemberLabel>;

function buildPersonRow({ id, label, secondLine }: Person, buttons: readonly Child[], badges: readonly Child[] = []) {
  // The conditions leave false in the list; without one real badge no empty block is added.
  const badgeBlock = badges.some(Boolean) && buildBlock("member-badges", ...badges);
  return buildElement("div", { class: "member-row", "data-member-id": id }, [
    buildBlock("member-main", renderAvatar("dm", id), buildRowTexts(label, secondLine), badgeBlock),
    buildBlock("member-actions", ...buttons),
  ]);
}

/**
 * Keep the fields flat and comparable, since their values decide whether a cached row is still
 * good. A field that the row shows but this record lacks would not lead to a redraw.
 */
function describeMember({ state, room, isOwner: viewerIsOwner }: RoomView, id: string) {
  // While the room has not arrived there is no owner id, so nobody counts as owner.
  const isOwner = id === room?.owner_id;
  return {
    ...resolveMemberLabel(state, id),
    isOwner,
    isSelf: id === state.selfId,
    isBlocked: state.blocked.includes(id),
    isSilenced: room?.post_banned?.includes(id) ?? false,
    isModerated: viewerIsOwner && !isOwner,
  };
}

function buildMemberRow(
  { kind, id: roomId }: RoomView,
  member: ReturnType<typeof describeMember>,
  options: RoomPageOptions,
) {
  const { id, isOwner, isSelf, isBlocked, isSilenced, isModerated } = member;
  const badge = (text: string, extraClass?: string) => buildBlock(classNames("member-badge chip", extraClass), text);
  const toggle = (isOn: boolean, text: string, onClick: () => void) =>
    buildButton(classNames(ROW_BUTTON, isOn && "btn-active"), text, onClick);
  // Passes the opposite of the present state: for a silenced member the last argument is false,
  // for others true.
  const toggleWriting = () => options.onWriteToggle(kind, roomId, id, !isSilenced);
  // Conditions that do not hold leave false in place of a button. Viewers cannot block themselves,
  // the owner's row gets no moderation, and the ban on writing is offered in groups only.
  const buttons = [
    buildButton(ROW_BUTTON, "Профиль", () => options.onOpenUser(id)),
    !isSelf && toggle(isBlocked, isBlocked ? "Разблокировать" : "Блокировать", () => options.onBlockToggle(id)),
    isModerated &&
      kind === "group" &&
      toggle(isSilenced, isSilenced ? "Разрешить писать" : "Запретить писать", toggleWriting),
    isModerated && buildButton(`${ROW_BUTTON} btn-danger`, "Удалить", () => options.onRemoveMember(kind, roomId, id)),
  ];
  return buildPersonRow(member, buttons, [
    isOwner && badge("Владелец"),
    isSelf && badge("Вы", "member-badge-self"),
    isBlocked && badge("Заблокирован", "member-badge-warn"),
    isSilenced && badge("Запрет писать", "member-badge-muted"),
  ]);
}

/** The server's list may lack the owner, who then comes first. */
function listMemberIds({ room }: RoomView): string[] {
  const members = room?.members ?? [];
  const owner = room?.owner_id;
  // An owner already in the list keeps their place: owner "a" with members "b", "c" gives "a",
  // "b", "c", but with "b", "a" the order stays. The set drops repeated ids, which would ask the
  // cache for the same row twice.
  return [...new Set(owner && !members.includes(owner) ? [owner, ...members] : members)];
}

export function createMembersCard(options: RoomPageOptions): Section<RoomView> {
  const { root, show } = createListCard("Участники", "Список участников пока пуст");
  const inputsChanged = createChangeDetector();
  const rows = createElementCache();

  function renderRoomMembers(view: RoomView): void {
    const { selfId, blocked, profiles, friends, avatarsRev } = view.state;
    // `avatarsRev` stands in for the pictures, which are read from the avatar store and not from
    // the state. Anything new that a row takes from the state has to be listed here as well, or
    // the card would miss its changes.
    if (!inputsChanged(view.room, selfId, blocked, profiles, friends, avatarsRev)) return;
    // The roster changes with every presence frame, and a row must outlive that to finish a click.
    const drawRow = (id: string) => {
      const member = describeMember(view, id);
      // The room id is among the compared values because the handlers hold on to the view they
      // were built with; a row reused in another room would act on the former one.
      return rows.get(id, [view.id, ...Object.values(member)], () => buildMemberRow(view, member, options));
    };
    show(listMemberIds(view).map(drawRow));
    // Runs after the drawing, when the cache has been asked for each row still in use.
    rows.sweep();
  }

  return { root, update: renderRoomMembers };
}

export function createJoinRequestsCard({ onGroupJoinAccept, onGroupJoinDecline }: RoomPageOptions): Section<RoomView> {
  const { root, show } = createListCard("Заявки на вступление", "Нет заявок");
  const rows = createElementCache();

  // The handlers keep the group id they were built with, which is why the cache below compares it
  // too.
  function buildRequestRow(groupId: string, person: Person): HTMLElement {
    return buildPersonRow(person, [
      buildButton(`${ROW_BUTTON} btn-primary`, "Принять", () => onGroupJoinAccept(groupId, person.id)),
      buildButton(ROW_BUTTON, "Отклонить", () => onGroupJoinDecline(groupId, person.id)),
    ]);
  }

  function update({ state, kind, id, isOwner }: RoomView): void {
    // Only a group's owner decides on requests. For others the list is emptied as well as hidden,
    // so no rows stay behind in the card.
    const decides = kind === "group" && isOwner;
    const requests = decides ? state.pendingGroupJoinRequests.filter(({ groupId }) => groupId === id) : [];
    const drawRow = (person: Person) =>
      rows.get(person.id, [id, ...Object.values(person)], () => buildRequestRow(id, person));
    setHidden(root, !decides);
    // There is no check for changed inputs here: the records are made on each update, and the
    // cache keeps the rows whose values are the same.
    show(requests.map(({ from }) => drawRow(resolveMemberLabel(state, from))));
    rows.sweep();
  }

  return { root, update };
}
