/*
 * Tests the store subscriber that redraws the screen and then runs the effects of a change, with
 * recorded features in place of real ones. `runningLoop` installs it and logs each draw as a
 * string: a full draw leaves the `status`, a small one leaves `typed` and the input. A test then
 * writes to the store and reads off the draws and the feature calls that followed.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../core/model/app-state";
import { signedInStore } from "../testing/app-store";
import { PEER_ID } from "../testing/messages";
import { recordedApp } from "../testing/recorded-app";
import { installStoreRenderLoop } from "./render-loop";

/**
 * The state given here is what the loop first compares with. Starting from `authed: false` is what
 * makes a later `authed: true` count as a sign-in.
 */
function runningLoop(state: Partial<AppState> = {}) {
  const app = recordedApp(signedInStore(state));
  const drawn: string[] = [];
  installStoreRenderLoop(app, {
    renderApp: ({ status }) => drawn.push(status),
    renderSmallChange: (_before, { input }) => drawn.push(`typed ${input}`),
  });
  return { ...app, drawn };
}

test("a sign-in catches up with the open chat once, although the request itself writes the store", () => {
  const { store, features } = runningLoop({ authed: false });
  const requestHistory = vi.mocked(features.historyFeature.requestHistory);
  // After a sign-in, a direct chat is marked as read only if its end is in view.
  vi.mocked(features.chatBottom.isChatAtEnd).mockReturnValue(true);
  // This write starts a nested pass in the middle of the effects. If the sign-in were not marked
  // as taken before them, that pass would request the history again.
  requestHistory.mockImplementation(() => store.set({ status: "loading" }));

  store.set({ authed: true });
  // Still signed in, so this pass must not catch up a second time.
  store.set({ status: "later" });

  const catchUp = { force: true, deltaLimit: 2000, prefetchBefore: true };
  expect(requestHistory.mock.calls).toEqual([[{ kind: "dm", id: PEER_ID }, catchUp]]);
  expect(features.readReceiptsFeature.maybeSendMessageRead).toHaveBeenCalledExactlyOnceWith(PEER_ID);
});

test("the state from before the device's data was loaded is never drawn, and its sign-in is not lost", () => {
  const { store, features, drawn } = runningLoop({ authed: false });
  // The write runs a pass of its own, which draws `hydrated` and handles the sign-in. The outer
  // pass then gets true and leaves without drawing. Only the first call does this, so the nested
  // pass can go on.
  vi.mocked(features.userLocalStateHydrationFeature.maybeHydrateLocalState).mockImplementationOnce(() => {
    store.set({ status: "hydrated" });
    return true;
  });

  store.set({ authed: true, status: "bare" });

  expect(drawn).toEqual(["hydrated"]);
  expect(features.historyFeature.requestHistory).toHaveBeenCalledOnce();
});

// The columns are the title, the media query that is made to match, the change to the state, and
// the sidebar calls expected from it.
test.each<[string, "mobileSidebarMq" | "floatingSidebarMq" | null, Partial<AppState>, string[]]>([
  ["a phone without a chat shows the list", "mobileSidebarMq", { selected: null }, ["setMobileSidebarOpen"]],
  ["a tablet without a chat shows the list", "floatingSidebarMq", { selected: null }, ["setFloatingSidebarOpen"]],
  ["a wide screen has no drawer to open", null, { selected: null }, []],
  ["a page is not covered by the list", "mobileSidebarMq", { selected: null, page: "help" }, []],
  ["a dialog closes the list", "mobileSidebarMq", { selected: null, modal: { kind: "auth" } }, ["closeMobileSidebar"]],
])("%s", (_, width, change, expected) => {
  const { store, media, features } = runningLoop();
  // The loop reads `matches` anew in each pass, so setting it after the installation is early
  // enough.
  if (width) Object.defineProperty(media[width], "matches", { value: true });

  store.set(change);

  const moves = ["setMobileSidebarOpen", "setFloatingSidebarOpen", "closeMobileSidebar"] as const;
  // Asks only whether each move was made, not how often; the result keeps the order of `moves`.
  const made = moves.filter((move) => vi.mocked(features.sidebarOverlayFeature[move]).mock.calls.length > 0);
  expect(made).toEqual(expected);
});

test("typing and reading redraw only what shows them and run no effect, unless something else has changed too", () => {
  const { store, features, drawn } = runningLoop();

  store.set({ input: "a", drafts: { [`dm:${PEER_ID}`]: "a" } });
  // A new empty array is enough to count as a change, because the lists are compared by identity.
  store.set({ friends: [] });
  store.set({ lastRead: { [`dm:${PEER_ID}`]: { id: 1 } } });
  // Checked before the next write, which changes `status` too and so takes the full path.
  expect(features.historyFeature.scheduleWarmup).not.toHaveBeenCalled();
  store.set({ input: "", friends: [], status: "sent" });
  // Nothing differs from the last drawn state, which does not count as a small change, so `sent`
  // is drawn in full once more.
  store.notify();

  expect(drawn).toEqual(["typed a", "typed a", "typed a", "sent", "sent"]);
});
