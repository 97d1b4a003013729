/*
 * Handles contact requests, removals, mutes, blocks and synced preferences. A handler checks the
 * frame, changes the sets on the user records, answers the asking connection and then tells the
 * others concerned. A pending request lives only in the `requestsFrom` of the user who received
 * it, while a contact is held on both sides. Frames with a whole roster or all preferences are
 * built after the change, so a device can replace what it had.
 */
import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { asFlag, asRecord, asText } from "../../../src/core/readers";
import { blockReason, findUser, linkContacts } from "../data/users";
import { clientsOf, type Hub, tell } from "../socket/hub";
import type { Handlers, Request } from "../socket/request";
import { prefsFrame, rosterFrame } from "../socket/views";

/**
 * Only these keys are copied from a client's frame into the stored preferences.
 */
const PREF_KEYS = ["chat_pins", "chat_archived", "chat_folders"];

/**
 * Each user gets a roster of their own, built from their contacts; an id without a user is
 * skipped.
 */
export function tellRoster(hub: Hub, userIds: Iterable<string>): void {
  for (const id of userIds) {
    const user = hub.db.users.get(id);
    if (user) tell(hub, id, rosterFrame(hub, user));
  }
}

export function setMembership(set: Set<string>, id: string, isMember: boolean): void {
  if (isMember) set.add(id);
  else set.delete(id);
}

function tellOtherDevices({ hub, user, client }: Request, frame: GatewayMessage): void {
  for (const other of clientsOf(hub, user.id)) {
    if (other !== client) other.write(frame);
  }
}

export const contactHandlers = {
  authz_request(frame, request) {
    const { hub, db, user, accept, refuse } = request;
    const peer = findUser(db, asText(frame.to));
    if (!peer || peer === user) return refuse("no_such_user");
    if (user.contacts.has(peer.id)) return refuse("already_friends");
    const blocked = blockReason(user, peer);
    if (blocked) return refuse(blocked);
    // Asking again leaves the set as it was, but the peer is notified once more.
    peer.requestsFrom.add(user.id);
    // The id that was found replaces the echoed `to`, which holds what the client sent.
    accept({ to: peer.id });
    tell(hub, peer.id, { type: "authz_request", from: user.id });
    tellOtherDevices(request, rosterFrame(hub, user));
  },

  authz_response(frame, { hub, db, user, accept, refuse }) {
    const peer = db.users.get(asText(frame.peer));
    // The delete is test and removal in one: either answer uses the request up, and a second
    // answer gets "no_request".
    if (!peer || !user.requestsFrom.delete(peer.id)) return refuse("no_request");
    const agreed = asFlag(frame.accept);
    if (agreed) linkContacts(user, peer);
    accept();
    const type = agreed ? "authz_accepted" : "authz_declined";
    tell(hub, peer.id, { type, id: user.id });
    tell(hub, user.id, { type, id: peer.id });
    tellRoster(hub, [user.id, peer.id]);
  },

  authz_cancel(frame, request) {
    const { hub, db, user, accept, refuse } = request;
    const peer = db.users.get(asText(frame.peer));
    if (!peer?.requestsFrom.delete(user.id)) return refuse("no_request");
    accept();
    tell(hub, peer.id, { type: "authz_cancelled", peer: user.id });
    tellOtherDevices(request, rosterFrame(hub, user));
  },

  friend_remove(frame, { hub, db, user, accept, refuse }) {
    const peer = db.users.get(asText(frame.peer));
    if (!peer || !user.contacts.delete(peer.id)) return refuse("not_found");
    // The contact must go from both records, or the peer's next roster would still list this user.
    peer.contacts.delete(user.id);
    accept();
    tellRoster(hub, [user.id, peer.id]);
  },

  // Rooms are muted through the same list as users.
  mute_set(frame, request) {
    const { db, user, accept, refuse } = request;
    const id = asText(frame.peer);
    const value = asFlag(frame.value);
    // Only muting needs an existing user or room; unmuting also works for an id that is gone, so
    // an old entry can be cleared.
    if (value && !db.users.has(id) && !db.rooms.has(id)) return refuse("not_found");
    setMembership(user.muted, id, value);
    accept({ value });
    tellOtherDevices(request, prefsFrame(db, user));
  },

  block_set(frame, request) {
    const { hub, db, user, accept, refuse } = request;
    const peer = db.users.get(asText(frame.peer));
    if (!peer || peer === user) return refuse("no_such_user");
    const value = asFlag(frame.value);
    // Blocking changes this set alone; contacts and pending requests stay as they are.
    setMembership(user.blocked, peer.id, value);
    accept({ value });
    tell(hub, peer.id, { type: "blocked_by_update", peer: user.id, value });
    tellOtherDevices(request, prefsFrame(db, user));
  },

  prefs_set(frame, request) {
    const { db, user } = request;
    const values = asRecord(frame.values);
    for (const key of PREF_KEYS) {
      // A key that the frame lacks keeps its stored value, so sending only `chat_pins` leaves the
      // folders alone, while a key sent as null is stored as null.
      if (key in values) user.prefs[key] = values[key];
    }
    tellOtherDevices(request, prefsFrame(db, user));
  },
} satisfies Partial<Handlers>;
