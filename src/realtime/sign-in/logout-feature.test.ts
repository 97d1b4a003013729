/*
 * Checks what is left of a signed-in user after a logout, and who gets told of it. `session` signs
 * a user in and builds the logout feature around the same store and `send`, so a test can end the
 * account by calling the feature or by feeding in a server frame. The steps given to the feature
 * note the signed-in id as they run, which shows their order around the emptying of the state.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { getSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { blobOfObjectUrl, createObjectUrl } from "../../core/platform/object-urls";
import { fakeServiceWorker } from "../../testing/fakes/fake-service-worker";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, outboxEntry, PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";
import { signedIn } from "../../testing/signed-in";
import { createLogoutFeature } from "./logout-feature";

const TOKEN = "token-of-sixteen-characters";

/**
 * Two free-text fields hold PEER_ID as well, so that a search of the serialized state for that id
 * finds them if they outlive the account.
 */
const PRIVATE_DATA = {
  conversations: { [PEER_KEY]: [incoming(1)] },
  outbox: { [PEER_KEY]: [outboxEntry("a")] },
  drafts: { [PEER_KEY]: "черновик" },
  archived: [PEER_KEY],
  lastRead: { [PEER_KEY]: { id: 1 } },
  searchQuery: PEER_ID,
  profileDraftBio: PEER_ID,
} satisfies Partial<AppState>;

function session(overrides: Partial<AppState> = {}) {
  setSessionToken(TOKEN);
  // The client needs `resetAccount` and the feature needs the client's store. The arrow function
  // breaks the circle: it reads `feature` when called, by which time the constant below is set.
  const client = signedIn({ ...PRIVATE_DATA, ...overrides }, { resetAccount: () => feature.resetAccount() });
  const { store, send } = client;
  /** Who was signed in while each group of steps ran. */
  const seen: (string | null)[] = [];
  const steps = { look: () => void seen.push(store.get().selfId) };
  const gateway = { announceLogout: vi.fn(), endPushSubscription: vi.fn() };
  const feature = createLogoutFeature({ store, send, ...gateway, saves: steps, resets: steps, lateResets: steps });
  return { ...client, ...feature, ...gateway, seen };
}

test("a logout saves, tells the server and the tabs, and leaves nothing but the remembered id", () => {
  const url = createObjectUrl(new Blob(["x"]));
  const { store, logout, sent, seen, announceLogout } = session({ fileTransfers: [fileTransfer({ url })] });
  logout();

  expect(sent).toEqual([{ type: "logout", session: TOKEN }]);
  expect(announceLogout).toHaveBeenCalledWith(SELF_ID);
  // One entry for each group: `saves` and `resets` still see the user, `lateResets` runs after the
  // state is emptied.
  expect(seen).toEqual([SELF_ID, SELF_ID, null]);
  expect([getSessionToken(), blobOfObjectUrl(url)]).toEqual([null, null]);
  expect(JSON.stringify(store.get())).not.toContain(PEER_ID);
  expect(store.get()).toMatchObject({
    conn: "connected",
    netLeader: true,
    authed: false,
    authMode: "login",
    authRememberedId: SELF_ID,
    modal: { kind: "logout" },
  });
});

test.each<[string, (client: ReturnType<typeof session>) => void]>([
  ["a logout", ({ logout }) => logout()],
  ["another tab's logout", ({ onLogoutElsewhere }) => onLogoutElsewhere(SELF_ID)],
  ["a session that the server has ended", ({ receive }) => receive({ type: "auth_fail", reason: "session_expired" })],
])("after %s the service worker has nothing left to send", async (_, end) => {
  const { controller } = fakeServiceWorker({});
  // The fake worker has to be in place before this, as the outbox is cleared in the course of
  // `end`.
  end(session());
  // `forgetUser` does not wait for the worker's outbox to be cleared, so the test has to. The
  // clearing must be the last message, or a copy posted after it would remain.
  await vi.waitFor(() =>
    expect(controller.postMessage).toHaveBeenLastCalledWith({ type: "PWA_OUTBOX_CLEAR", userId: SELF_ID }, []),
  );
});

test("a logout without a connection sends nothing and still clears the state", () => {
  const { store, logout, sent } = session({ conn: "disconnected", authed: false });
  logout();
  expect([sent, store.get().selfId]).toEqual([[], null]);
});

test("only the same user's logout in another tab is followed, and silently", () => {
  const { store, onLogoutElsewhere, sent, announceLogout } = session();
  onLogoutElsewhere("someone else");
  expect(store.get().selfId).toBe(SELF_ID);
  onLogoutElsewhere(SELF_ID);
  // The token is dropped here too, but nothing is sent: `resetAccount` shares `forgetUser` with
  // `logout` and leaves out the frame.
  expect([store.get().selfId, getSessionToken(), sent]).toEqual([null, null, []]);
  expect(announceLogout).not.toHaveBeenCalled();
});

test.each(["auth_ok", "register_ok"])("%s for another user inherits nothing of the former one", (type) => {
  const { store, receive, seen, announceLogout } = session({ netLeader: false });
  receive({ type, id: "300-000-003", session: "token-of-the-next-user" });

  // The null shows that the former state was emptied before the new id was written.
  expect(seen).toEqual([SELF_ID, SELF_ID, null]);
  expect(JSON.stringify(store.get())).not.toContain(PEER_ID);
  expect(store.get()).toMatchObject({ authed: true, selfId: "300-000-003", modal: null });
  // `forgetUser` drops the held token, so the new one has to be stored after it.
  expect(getSessionToken()).toBe("token-of-the-next-user");
  // The new user's socket would go with the former one's account.
  expect(announceLogout).not.toHaveBeenCalled();
});
