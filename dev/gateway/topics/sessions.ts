/*
 * Signs connections in and out and manages the sessions behind them. Logging in with a password
 * and registering issue a new session, resuming finds one by its token, and all three end in
 * signIn, which binds the session to the connection and sends the starting state. Several
 * connections may hold one session, and they are found by comparing session objects, so a session
 * must stay the same object in the database and on its connections. Contacts hear of a user's
 * presence only when the first connection arrives or the last one goes.
 */
import { isIdDigitsText } from "../../../src/core/format/input/id-digits";
import { asRawText, asText } from "../../../src/core/readers";
import type { Database, Session, User } from "../data/records";
import { hashPassword, newToken, passwordMatches, sha256 } from "../data/secrets";
import { addUser, findUser, parseHandle } from "../data/users";
import { deliverQueued } from "../socket/delivery";
import { type Client, type Hub, isOnline, tell } from "../socket/hub";
import type { GuestRequest, Handlers } from "../socket/request";
import { prefsFrame, roomReadsFrame, rosterFrame } from "../socket/views";
import { leaveCalls } from "./calls";
import { tellRoster } from "./contacts";
import { pendingInvitations } from "./invitations";

const PASSWORD_MIN_LENGTH = 6;
const PASSWORD_MAX_LENGTH = 128;
const SESSION_IDLE_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * The thirty days run from the last use, not from the issue, so a session in use keeps moving its
 * end.
 */
const expiryMs = (session: Session) => session.lastUsedMs + SESSION_IDLE_MS;
const toSeconds = (ms: number) => Math.floor(ms / 1000);

/** Starts a session and answers its token. */
export function issueSession(db: Database, userId: string, userAgent: string | null): string {
  const token = newToken();
  // Only the hash is stored, as the key. The token exists in the return value alone and has to
  // reach the client from there.
  const key = sha256(token);
  const now = Date.now();
  const times = { issuedMs: now, lastUsedMs: now };
  db.sessions.set(key, { key, userId, userAgent, ...times, clientVersion: null, pushEndpoint: null });
  return token;
}

export function signOut(hub: Hub, client: Client): void {
  // The user is looked up before the session is cleared, as the session is the only link to it.
  const user = client.session && hub.db.users.get(client.session.userId);
  client.session = null;
  // The session is already cleared, so this connection no longer counts. If another one keeps the
  // user online, there is no absence to record or announce.
  if (!user || isOnline(hub, user.id)) return;
  user.lastSeenMs = Date.now();
  leaveCalls(hub, user.id);
  tell(hub, user.contacts, { type: "presence_update", id: user.id, online: false });
  // Only the roster carries the time at which a contact was last seen.
  tellRoster(hub, user.contacts);
}

function signIn({ hub, db, client, reply }: GuestRequest, type: "auth_ok" | "register_ok", user: User, token: string) {
  const session = db.sessions.get(sha256(token)) ?? null;
  // A second tab signs in over the same socket, and all its tabs then hold the new token.
  if (client.session && client.session !== session) db.sessions.delete(client.session.key);
  // If somebody else was signed in here, they leave before the connection changes hands. For the
  // same user this is skipped, so contacts do not see them go offline and return. On a connection
  // without a session it has no effect.
  if (client.session?.userId !== user.id) signOut(hub, client);
  // Must be read before the session is bound, because afterwards this very connection would make
  // the user online.
  const wasOnline = isOnline(hub, user.id);
  client.session = session;

  // The client gets its id and token first and then the state to start from. Queued messages
  // follow after the roster, the read marks and the invitations.
  reply({ type, id: user.id, session: token });
  reply(prefsFrame(db, user));
  reply(roomReadsFrame(db, user.id));
  reply(rosterFrame(hub, user));
  for (const invitation of pendingInvitations(db, user.id)) reply(invitation);
  deliverQueued(hub, client, user.id);
  if (!wasOnline) tell(hub, user.contacts, { type: "presence_update", id: user.id, online: true });
}

// A connection that still holds the session keeps it: while tabs hand over, both are open for a moment.
function resume(token: string, request: GuestRequest) {
  const { db, reply } = request;
  const session = db.sessions.get(sha256(token));
  const user = session && db.users.get(session.userId);
  // A session whose user no longer exists is as invalid as an unknown token.
  if (!session || !user) return reply({ type: "auth_fail", reason: "session_invalid" });
  if (expiryMs(session) < Date.now()) return reply({ type: "auth_fail", reason: "session_expired" });
  signIn(request, "auth_ok", user, token);
}

/**
 * Lengths from 6 to 128 pass, both ends included. An empty password gets a reason of its own
 * instead of counting as too short.
 */
function passwordRefusal({ length }: string): string | null {
  if (length === 0) return "empty_password";
  if (length < PASSWORD_MIN_LENGTH) return "password_too_short";
  return length > PASSWORD_MAX_LENGTH ? "password_too_long" : null;
}

export const guestHandlers = {
  ping: () => {},

  auth(frame, request) {
    // The mere presence of the field decides. A session that is empty or malformed fails as a
    // session and does not fall back to the password.
    if (frame.session !== undefined) return resume(asText(frame.session), request);
    const { db, client, reply } = request;
    const fail = (reason: string) => reply({ type: "auth_fail", reason });
    const login = asText(frame.id);
    // The login may be a numeric id or a handle. The form is checked before the lookup, so a
    // malformed login is told apart from an unknown user.
    if (!isIdDigitsText(login) && !parseHandle(login)) return fail("bad_id_format");
    const user = findUser(db, login);
    if (!user) return fail("no_such_user");
    if (!passwordMatches(asRawText(frame.password), user.passwordHash)) return fail("bad_password");
    // The session is issued as an argument, after the password has matched and before signIn looks
    // it up by the token.
    signIn(request, "auth_ok", user, issueSession(db, user.id, client.userAgent));
  },

  register(frame, request) {
    const { db, client, reply } = request;
    const password = asRawText(frame.password);
    // Checked before addUser, so a refused password leaves no user behind.
    const reason = passwordRefusal(password);
    if (reason) return reply({ type: "register_fail", reason });
    const user = addUser(db, hashPassword(password));
    signIn(request, "register_ok", user, issueSession(db, user.id, client.userAgent));
  },
} satisfies Handlers<"ping" | "auth" | "register", GuestRequest>;

const sessionsOf = (db: Database, user: User) => [...db.sessions.values()].filter(({ userId }) => userId === user.id);
const holdersOf = (hub: Hub, session: Session) => [...hub.clients].filter((client) => client.session === session);

/** The session's push subscription goes with it. */
function endSession(hub: Hub, session: Session): void {
  hub.db.sessions.delete(session.key);
  // The holders are gathered into an array beforehand, since signOut clears the very field by
  // which they are found.
  for (const client of holdersOf(hub, session)) signOut(hub, client);
}

export const sessionHandlers = {
  // This signs out every connection on the session, not just the asking one, and leaves them open
  // for another login.
  logout: (_, { hub, session }) => endSession(hub, session),

  sessions_list(_, { hub, db, user, session: current, reply }) {
    const entries = sessionsOf(db, user).map((session) => ({
      current: session === current,
      online: holdersOf(hub, session).length > 0,
      client_kind: "web",
      client_version: session.clientVersion,
      user_agent: session.userAgent,
      ip_masked: "127.0.*.*",
      issued_at: toSeconds(session.issuedMs),
      last_used_at: toSeconds(session.lastUsedMs),
      expires_at: toSeconds(expiryMs(session)),
    }));
    reply({ type: "sessions_list", entries });
  },

  sessions_logout_others(_, { hub, db, user, session: current, accept }) {
    const others = sessionsOf(db, user).filter((session) => session !== current);
    for (const session of others) {
      // Connections of the other sessions are closed as well, not merely signed out. This has to
      // come before endSession, after which no holder would be found.
      for (const client of holdersOf(hub, session)) client.drop();
      endSession(hub, session);
    }
    accept({ count: others.length });
  },
} satisfies Partial<Handlers>;
