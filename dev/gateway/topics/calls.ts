import { asText } from "../../../src/core/readers";
import { newId } from "../data/secrets";
import { writableChat } from "../socket/delivery";
import { type Call, clientsOf, type Hub, isOnline, tell } from "../socket/hub";
import type { Handlers, Request, Untrusted } from "../socket/request";

const RING_MS = 45_000;
const RECONNECT_MS = 60_000;

const involves = (call: Call, userId: string) => call.joined.has(userId) || call.ringing.has(userId);
const isBusy = (hub: Hub, userId: string) => [...hub.calls.values()].some((call) => involves(call, userId));

function stateFrame(call: Call, state: string, fields?: object) {
  return { type: "call_state", call_id: call.id, from: call.callerId, state, ...fields };
}

/** Takes users out of the call, which ends for the rest once nobody is left to talk to. */
function hangUp(hub: Hub, call: Call, userIds: string[], reason: string, endedBy?: string): void {
  const ended = stateFrame(call, "ended", { reason, ended_by: endedBy });
  for (const id of userIds) {
    call.joined.delete(id);
    call.ringing.delete(id);
  }
  tell(hub, new Set(userIds), ended);
  const rest = new Set([...call.joined, ...call.ringing]);
  if (call.joined.size > 0 && rest.size > 1) return;
  clearTimeout(call.ringTimer);
  hub.calls.delete(call.id);
  tell(hub, rest, ended);
}

/** Gives up on those who have not answered. */
export function stopRinging(hub: Hub, call: Call): void {
  hangUp(hub, call, [...call.ringing], "timeout");
}

/** For a user who went offline. The meeting does not need the socket, so whoever is in one has time to come back. */
export function leaveCalls(hub: Hub, userId: string): void {
  for (const call of hub.calls.values()) {
    const leave = () => {
      if (hub.calls.has(call.id) && involves(call, userId) && !isOnline(hub, userId))
        hangUp(hub, call, [userId], "ended", userId);
    };
    if (call.joined.has(userId)) setTimeout(leave, RECONNECT_MS).unref();
    else leave();
  }
}

/** The users to ring, or the reason why there are none. */
function callees(frame: Untrusted<"call_create">, { hub, db, user }: Request): string[] | string {
  const chat = writableChat(db, user, { to: frame.peer, room: frame.room });
  if (typeof chat === "string") return chat === "bad_recipient" ? "bad_peer" : chat;
  if (chat.room?.kind === "board") return "not_supported";
  const online = [...chat.members].filter((id) => id !== user.id && isOnline(hub, id));
  if (online.length === 0) return chat.room ? "no_online_peers" : "peer_offline";
  const free = online.filter((id) => !isBusy(hub, id));
  return free.length > 0 ? free : "peer_busy";
}

function ownCall(id: unknown, { hub, user }: Request): Call | undefined {
  const call = hub.calls.get(asText(id));
  return call && involves(call, user.id) ? call : undefined;
}

function leaveFor(reason: string) {
  return (frame: Untrusted<"call_end">, request: Request) => {
    const call = ownCall(frame.call_id, request);
    if (call) hangUp(request.hub, call, [request.user.id], reason, request.user.id);
  };
}

export const callHandlers = {
  call_create(frame, request) {
    const { hub, user, accept, refuse } = request;
    const { mode, peer, room } = frame;
    if (mode !== "audio" && mode !== "video") return refuse("bad_mode");
    if (isBusy(hub, user.id)) return refuse("caller_busy");
    const ringing = callees(frame, request);
    if (typeof ringing === "string") return refuse(ringing);
    const call: Call = {
      id: newId("call"),
      callerId: user.id,
      isGroup: room !== undefined,
      joined: new Set([user.id]),
      ringing: new Set(ringing),
      ringTimer: setTimeout(() => stopRinging(hub, call), RING_MS).unref(),
    };
    hub.calls.set(call.id, call);
    const details = { call_id: call.id, room_name: newId("tolvira"), mode, to: peer, room };
    accept(details);
    tell(hub, call.ringing, { type: "call_invite", from: user.id, ...details });
  },

  // The caller's window rings from the moment the call exists, so the receipt changes nothing.
  call_invite_ack: () => {},

  call_accept(frame, request) {
    const { hub, user, client, reply } = request;
    const call = ownCall(frame.call_id, request);
    if (!call) return reply({ type: "call_state", call_id: frame.call_id, state: "ended", reason: "not_found" });
    if (!call.ringing.delete(user.id)) return;
    call.joined.add(user.id);
    // "active" restarts the client's clock, so those who are talking already do not get it again.
    tell(hub, call.joined.size === 2 ? call.joined : user.id, stateFrame(call, "active"));
    // A group's call can still be joined once it is active, so the user's other devices would ring on.
    const others = call.isGroup ? clientsOf(hub, user.id).filter((other) => other !== client) : [];
    for (const other of others) other.write(stateFrame(call, "ended"));
  },

  call_reject: leaveFor("rejected"),
  call_end: leaveFor("ended"),
} satisfies Partial<Handlers>;
