import { expect, test, vi } from "vitest";
import type { AppState } from "../core/model/app-state";
import { signedInStore } from "../testing/app-store";
import { outboxEntry, PEER_ID, PEER_KEY } from "../testing/messages";
import { recordedApp } from "../testing/recorded-app";
import { room } from "../testing/rooms";
import { installStoreSyncWatchers } from "./store-watchers";

const peer = (online: boolean) => ({ id: PEER_ID, online, unread: 0, last_seen_at: null });
const waitingForPeer = { [PEER_KEY]: [outboxEntry("a", { status: "queued", whenOnline: true })] };

/** Starts signed out, as the page does, and forgets what the sign-in itself set off. */
function watching(state: Partial<AppState> = {}) {
  const app = recordedApp(signedInStore({ friends: [peer(false)], ...state, authed: false }));
  installStoreSyncWatchers(app);
  app.store.set({ authed: true });
  vi.clearAllMocks();
  return app;
}

test("presence fetches no previews, and a new chat fetches those of all chats", () => {
  const { store, features } = watching();
  const { calls } = vi.mocked(features.historyFeature.enqueueHistoryPreview).mock;

  store.set({ friends: [peer(true)] });
  expect(calls).toEqual([]);

  store.set({ groups: [room("grp-1")] });
  expect(calls).toEqual([[{ kind: "dm", id: PEER_ID }], [{ kind: "group", id: "grp-1" }]]);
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
