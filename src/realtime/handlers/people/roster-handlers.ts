/*
 * Applies the server's contact frames to the state: whole rosters, plain id lists, presence,
 * unread counts and the muted and blocked lists. A roster takes the longest path: stored avatars
 * are reconciled first, then requests that have been settled are closed, the new lists are
 * applied, and lines are opened for the requests still pending. The smaller frames each change one
 * part of the state and leave the rest as it was.
 */
import { withMembership } from "../../../core/lists";
import type { ContactRequest } from "../../../core/model/action-payload";
import type { AppState } from "../../../core/model/app-state";
import type { GatewayMessage, Send } from "../../../core/model/frames/gateway-message";
import { asFlag, asList, asNumber, asRecord, asText, asTextList, isRecord } from "../../../core/readers";
import { closeRequests, openRequest, takeBackAnswers } from "../../../persistence/messages/requests";
import type { FrameContext, FrameHandler, FrameHandlers } from "../frame-handlers";
import { withIncomingRequest } from "./contact-request-handlers";
import { readAvatarFields, reconcileStoredAvatar, withAvatarsRedrawn } from "./profiles";
import {
  applyPresence,
  applyRoster,
  applyUnreadCounts,
  bareFriend,
  normalizeRoster,
  type RosterLists,
  stampRosterSync,
} from "./roster";

/**
 * Labels for the status line; the peer's id is appended to each.
 */
interface PeerListTexts {
  added: string;
  removed: string;
  /** Absent where the frame is an announcement, which cannot be refused. */
  refused?: string;
}

export const rosterHandlers = {
  roster_full: replaceRoster,
  roster: replaceRoster,

  // The frame has ids only, so an entry already known is reused with its presence, count and
  // names. An unknown id starts offline, and a contact that is not listed drops out.
  friends(frame, { patch }) {
    const ids = asTextList(frame.friends).sort((a, b) => a.localeCompare(b));
    patch((state) => {
      const known = new Map(state.friends.map((friend) => [friend.id, friend]));
      return stampRosterSync({ ...state, friends: ids.map((id) => known.get(id) ?? bareFriend(id, false)) });
    });
  },

  presence_update(frame, { patch }) {
    const id = asText(frame.id);
    if (id) patch((state) => applyPresence(state, id, asFlag(frame.online)));
  },

  unread_counts(frame, { state, patch }) {
    // A map finds only the keys that the frame really has, whereas a lookup on a plain object
    // would also reach inherited ones.
    const counts = new Map(Object.entries(asRecord(frame.counts)));
    const { friends } = applyUnreadCounts(state, ({ id }) => asNumber(counts.get(id)) ?? 0);
    // `applyUnreadCounts` hands back the same state when no count differs, so a mere confirmation
    // causes no patch.
    if (friends !== state.friends) patch({ friends });
  },

  // The list itself follows with the next roster.
  friend_remove_result(frame, { patch }) {
    const peer = asText(frame.peer);
    const label = asFlag(frame.ok) ? "Контакт удалён" : "Не удалось удалить контакт";
    if (peer) patch({ status: `${label}: ${peer}` });
  },

  mute_set_result: updatePeerList("muted", {
    added: "Заглушено",
    removed: "Звук включён",
    refused: "Не удалось изменить mute",
  }),
  block_set_result: updatePeerList("blocked", {
    added: "Заблокировано",
    removed: "Разблокировано",
    refused: "Не удалось изменить блокировку",
  }),
  blocked_by_update: updatePeerList("blockedBy", {
    added: "Вы заблокированы пользователем",
    removed: "Разблокировано пользователем",
  }),
} satisfies FrameHandlers;

function replaceRoster(frame: GatewayMessage, { send, patch }: FrameContext): void {
  // Reconciling sends requests and changes the avatar storage, so it stays outside the state
  // update, which only needs to know whether to redraw.
  const hasRemovedImage = reconcileAnnouncedAvatars(frame, send);
  patch((state) => {
    // The previous state is needed here, because a roster without request lists falls back on the
    // pending ones already known.
    const lists = normalizeRoster(frame, state);
    // Closing comes before opening: a request that is no longer listed is settled first, and then
    // each listed one gets its line if it has none.
    const next = withRequestLines(applyRoster(withoutClosedRequests(state, lists), lists));
    return hasRemovedImage ? withAvatarsRedrawn(next) : next;
  });
}

/** A request can be answered or withdrawn while this device is away. Nobody tells it so, but the server's lists do. */
function withoutClosedRequests(state: AppState, { friends, pendingIn, pendingOut }: RosterLists): AppState {
  const isListed = ({ kind, peer }: ContactRequest) => (kind === "auth_in" ? pendingIn : pendingOut).includes(peer);
  const isFriend = (peer: string) => friends.some(({ id }) => id === peer);
  const acceptedText = (peer: string) => `Запрос принят: ${peer}`;
  // An answer shown here is withdrawn if the server still lists the request, or if the line says
  // "accepted" although the peer is no contact. The latter is recognised by its exact text, so
  // closing must use the same `acceptedText`.
  const believed = takeBackAnswers(state, (request, answer) => {
    if (!("peer" in request)) return false;
    return isListed(request) || (answer === acceptedText(request.peer) && !isFriend(request.peer));
  });
  // Undefined leaves the request as it is, a text settles its line with that text, and null
  // removes the line. A request without a peer is not covered by these lists and is left alone.
  return closeRequests(believed, (request) => {
    if (!("peer" in request) || isListed(request)) return undefined;
    return isFriend(request.peer) ? acceptedText(request.peer) : null;
  });
}

/** Answers whether any image was removed. An entry that says nothing of its avatar leaves the stored one alone. */
function reconcileAnnouncedAvatars(frame: GatewayMessage, send: Send): boolean {
  // Every entry has to be reconciled, so the answers are collected before looking for a true one.
  // Using `some` would stop at the first removed image and skip the contacts after it.
  return asList(frame.friends)
    .filter(isRecord)
    .filter((entry) => asText(entry.id) && ("avatar_rev" in entry || "avatar_mime" in entry))
    .map((entry) => reconcileStoredAvatar(asText(entry.id), readAvatarFields(entry), send))
    .includes(true);
}

/**
 * Runs on each roster, so it relies on a request that already has a line not getting another.
 */
function withRequestLines(state: AppState): AppState {
  return state.pendingOut.reduce(
    (next, peer) => openRequest(next, { kind: "auth_out", peer }, `Ожидает подтверждения: ${peer}`),
    state.pendingIn.reduce(withIncomingRequest, state),
  );
}

/**
 * Builds the handler for one list. A refusal changes only the status and leaves the list and its
 * sync time untouched.
 */
function updatePeerList(list: "muted" | "blocked" | "blockedBy", texts: PeerListTexts): FrameHandler {
  return (frame, { patch }) => {
    const peer = asText(frame.peer);
    if (!peer) return;
    // The order of the test matters: an announcement has no `refused` text, so its missing `ok` is
    // not taken for a failure.
    if (texts.refused && !asFlag(frame.ok)) return patch({ status: `${texts.refused}: ${peer}` });
    const isListed = asFlag(frame.value);
    const status = `${isListed ? texts.added : texts.removed}: ${peer}`;
    // The peer is added or removed according to `value`, starting from the current list, so
    // repeating a frame gives the same membership.
    patch((state) => stampRosterSync({ ...state, [list]: withMembership(state[list], peer, isListed), status }));
  };
}
