/*
 * Routes a client's frame to the topic handler for its type. Types in the guest map need no
 * session; the others need one whose user still exists, and their handlers also get `user`,
 * `session`, `accept` and `refuse`. The connection runs `dispatch` inside its queue, so a
 * handler's promise has to be returned for the next frame to wait for it.
 */
import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { callHandlers } from "../topics/calls";
import { contactHandlers } from "../topics/contacts";
import { deviceHandlers } from "../topics/devices";
import { fileHandlers } from "../topics/files";
import { historyHandlers } from "../topics/history";
import { invitationHandlers } from "../topics/invitations";
import { messageHandlers } from "../topics/messages";
import { profileHandlers } from "../topics/profiles";
import { roomHandlers } from "../topics/rooms";
import { searchHandlers } from "../topics/search";
import { guestHandlers, sessionHandlers } from "../topics/sessions";
import type { Client, Hub } from "./hub";
import { type FrameType, type GuestRequest, type Handlers, type Request, resultOf } from "./request";

// The annotation makes a frame that the client can send, and that nothing here handles, a compile error.
const memberHandlers: Handlers<Exclude<FrameType, keyof typeof guestHandlers>> = {
  ...callHandlers,
  ...contactHandlers,
  ...deviceHandlers,
  ...fileHandlers,
  ...historyHandlers,
  ...invitationHandlers,
  ...messageHandlers,
  ...profileHandlers,
  ...roomHandlers,
  ...searchHandlers,
  ...sessionHandlers,
};

type Handler<Context> = (frame: Record<string, unknown>, request: Context) => void | Promise<void>;

/**
 * These are maps rather than plain objects so that a type such as "constructor" finds nothing
 * instead of an inherited property.
 */
const forGuests = new Map<string, Handler<GuestRequest>>(Object.entries(guestHandlers));
const forMembers = new Map<string, Handler<Request>>(Object.entries(memberHandlers));

export function dispatch(hub: Hub, client: Client, frame: GatewayMessage): void | Promise<void> {
  const guestRequest = { hub, db: hub.db, client, reply: client.write };
  const guestHandler = forGuests.get(frame.type);
  if (guestHandler) return guestHandler(frame, guestRequest);

  const handler = forMembers.get(frame.type);
  if (!handler) return client.write({ type: "error", message: "bad_frame" });
  const { session } = client;
  // The user is looked up for each frame, so a session whose user is gone counts as signed out.
  const user = session && hub.db.users.get(session.userId);
  if (!session || !user) return client.write({ type: "error", message: "not_authenticated" });

  session.lastUsedMs = Date.now();
  return handler(frame, {
    ...guestRequest,
    user,
    session,
    // For a `mute_set` frame with peer "u2", `accept({ value: true })` writes `mute_set_result`
    // with ok, value and the echoed peer. Fields given here win over echoed ones of the same name.
    accept: (fields) => client.write(resultOf(frame, { ok: true, ...fields })),
    refuse: (reason) => client.write(resultOf(frame, { ok: false, reason })),
  });
}
