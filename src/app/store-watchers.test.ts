/*
 * Checks what the store watchers set off: refreshed previews, a drained outbox, and the history's
 * catching up after a session ends. Each test signs in through `watching`, makes one change to the
 * store and counts the calls that follow.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../core/model/app-state";
import { EMPTY_ROSTER_SYNC } from "../core/model/sync-status";
import { signedInStore } from "../testing/app-store";
import { outboxEntry, PEER_ID, PEER_KEY } from "../testing/messages";
import { recordedApp } from "../testing/recorded-app";
import { room } from "../testing/rooms";
import { installStoreSyncWatchers } from "./store-watchers";

const peer = (online: boolean) => ({ id: PEER_ID, online, unread: 0, last_seen_at: null });
/**
 * `whenOnline` marks an entry that waits for its contact. The last presence case queues one
 * without it, which must not cause a drain.
 */
const waitingForPeer = { [PEER_KEY]: [outboxEntry("a", { status: "queued", whenOnline: true })] };

/** Starts signed out, as the page does, and forgets what the sign-in itself set off. */
function watching(state: Partial<AppState> = {}) {
  // `authed: false` comes after the spread, so no case can start signed in and the watchers see
  // the change to true.
  const app = recordedApp(signedInStore({ friends: [peer(false)], ...state, authed: false }));
  installStoreSyncWatchers(app);
  app.store.set({ authed: true });
  // Signing in changes `authed`, which refreshes the previews by itself; without this line, that
  // call would be counted too.
  vi.clearAllMocks();
  return app;
}

// A presence notice touches `friends` and `lastPresenceAt`. The preview watcher selects neither,
// so its count stays at 0.
test.each<[string, Partial<AppState>, number]>([
  [
    "a contact's presence leaves",
    { friends: [peer(true)], rosterSync: { ...EMPTY_ROSTER_SYNC, lastPresenceAt: 1 } },
    0,
  ],
  ["a list of rooms refreshes", { groups: [room("grp-1")] }, 1],
  ["a new roster refreshes", { rosterSync: { ...EMPTY_ROSTER_SYNC, lastServerAt: 1 } }, 1],
])("%s the previews", (_, news, times) => {
  const { store, features } = watching();
  store.set(news);
  expect(features.historyFeature.refreshPreviews).toHaveBeenCalledTimes(times);
});

test.each<[string, Partial<AppState>, number]>([
  ["sends what waited for them", { outbox: waitingForPeer }, 1],
  ["sends nothing from a tab that does not own the connection", { outbox: waitingForPeer, netLeader: false }, 0],
  ["leaves other queued messages alone", { outbox: { [PEER_KEY]: [outboxEntry("b", { status: "queued" })] } }, 0],
])("a contact coming online %s", (_, state, drains) => {
  const { store, features } = watching(state);
  store.set({ friends: [peer(true)] });
  expect(features.outboxFeature.drainOutbox).toHaveBeenCalledTimes(drains);
});

// The socket is open and `selfId` is set in the first case; the other two take away one of these
// each, and either is enough to stop `onDisconnect`.
test.each<[string, Partial<AppState>, number]>([
  ["on an open socket makes the history catch up", {}, 1],
  ["with its connection is left to those who hear of that", { conn: "disconnected" }, 0],
  ["by a logout leaves nothing to catch up on", { selfId: null }, 0],
])("a session that ends %s", (_, state, times) => {
  const { store, features } = watching();
  store.set({ ...state, authed: false });
  expect(features.historyFeature.onDisconnect).toHaveBeenCalledTimes(times);
});
