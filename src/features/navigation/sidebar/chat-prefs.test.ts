/*
 * Checks how pins and folders arranged on one device survive lost connections, reloads and changes
 * made on another device. The tests change the store through `setPinnedChats` or
 * `publishChatFolders`, report a loss with `onChatPrefsDisconnect`, then feed in a `prefs` frame
 * as the server's answer. What counts is the arrangement left in the store and, in some tests, the
 * frames sent.
 */
import { expect, test, vi } from "vitest";
import { PEER_KEY } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";
import { onChatPrefsDisconnect, publishChatFolders, setPinnedChats } from "./chat-prefs";

/**
 * As `aliveAt`, infinity is later than the time of any change sent, so none of them is held to be
 * in doubt.
 */
const ORDERLY = Number.POSITIVE_INFINITY;

test("a tab without the connection leaves the server's arrangement to the one that has it", () => {
  const { store, receive } = signedIn({ netLeader: false, pinned: [PEER_KEY] });
  receive({ type: "prefs", muted: ["a"], chat_pins: ["dm:old"] });
  // The muted list is taken over even here, while the pins in the same frame are passed over.
  expect(store.get()).toMatchObject({ muted: ["a"], pinned: [PEER_KEY] });
});

test("what the user has arranged offline outlives a reload and the server's older copy, and the server hears of it", async () => {
  const { store, sent, send } = signedIn({ conn: "disconnected", pinned: ["dm:old"] });
  setPinnedChats({ store, send }, [PEER_KEY]);
  expect(sent).toEqual([]);

  // Fresh modules forget all they held in memory, so the pins can only come back from what was
  // stored.
  vi.resetModules();
  const reloaded = (await import("../../../testing/signed-in")).signedIn();
  const pinsAfterSignIn = ["the next sign-in", "the one after it"].map(() => {
    reloaded.receive({ type: "prefs", chat_pins: ["dm:old"] });
    return reloaded.store.get().pinned;
  });
  // The kept pins win once and are sent; after that the server's copy replaces them again.
  expect(pinsAfterSignIn).toEqual([[PEER_KEY], ["dm:old"]]);
  expect(reloaded.sent).toEqual([{ type: "prefs_set", values: { chat_pins: [PEER_KEY] } }]);
});

test("what was arranged offline is sent again when the next connection is lost too", () => {
  const { store, receive, send } = signedIn({ conn: "disconnected", pinned: ["dm:old"] });
  setPinnedChats({ store, send }, [PEER_KEY]);
  store.set({ conn: "connected" });
  receive({ type: "prefs", chat_pins: ["dm:old"] });
  onChatPrefsDisconnect(store, Date.now());
  receive({ type: "prefs", chat_pins: ["dm:old"] });
  expect(store.get().pinned).toEqual([PEER_KEY]);
});

test.each([
  ["a loss is", 0, [PEER_KEY]],
  ["a loss that is noticed minutes later is", 300_000, [PEER_KEY]],
  ["an orderly close is not", null, ["dm:old"]],
])("what was sent just before %s sent again", (_, unnoticedMs, pinned) => {
  vi.useFakeTimers();
  // The clock stands still until it is advanced, so the pins go out at this very moment, and a tie
  // still counts as doubtful.
  const heardAt = Date.now();
  const { store, receive, send } = signedIn({ pinned: ["dm:old"] });
  setPinnedChats({ store, send }, [PEER_KEY]);
  vi.advanceTimersByTime(unnoticedMs ?? 0);
  onChatPrefsDisconnect(store, unnoticedMs === null ? ORDERLY : heardAt);
  receive({ type: "prefs", chat_pins: ["dm:old"] });
  expect(store.get().pinned).toEqual(pinned);
});

test.each([
  ["was away", { conn: "disconnected" } as const],
  ["had its last change in doubt", {}],
])("what another device has arranged while this one %s stays, beside this one's changes", (_, offline) => {
  const { store, sent, receive, send } = signedIn();
  const folder = (id: string) => ({ id, title: id, include: [], exclude: [] });
  const [work, family] = [folder("work"), folder("family")];
  const arrangement = (folders: object[], active = "all") => ({ v: 1, active, folders });
  receive({ type: "prefs", chat_pins: ["dm:a", "dm:b"], chat_folders: arrangement([work]) });
  // A frame without pins or folders must not disturb the arrangement that later changes are
  // compared with.
  receive({ type: "prefs", muted: ["a"] });

  store.set(offline);
  setPinnedChats({ store, send }, [PEER_KEY, "dm:a"]);
  store.set({ sidebarFolderId: "work" });
  publishChatFolders({ store, send });
  onChatPrefsDisconnect(store, Date.now());
  store.set({ conn: "connected" });

  receive({ type: "prefs", chat_pins: ["dm:c", "dm:a", "dm:b"], chat_folders: arrangement([work, family]) });
  // Against the known a, b this device put `PEER_KEY` in front and dropped b, so the server's c,
  // a, b becomes `PEER_KEY`, c, a.
  const values = { chat_pins: [PEER_KEY, "dm:c", "dm:a"], chat_folders: arrangement([work, family], "work") };
  expect(sent.at(-1)).toEqual({ type: "prefs_set", values });
  expect(store.get()).toMatchObject({ pinned: values.chat_pins, chatFolders: [work, family] });
});

test.each([
  ["in doubt", 0],
  ["known to have arrived", ORDERLY],
])("the first pins of two devices are joined without one that was taken back after a change %s", (_, aliveAt) => {
  // An id for each row keeps what is stored for one user out of the other row.
  const { store, receive, send } = signedIn({ selfId: `100-000-${aliveAt}` });
  receive({ type: "prefs" });
  setPinnedChats({ store, send }, ["dm:a"]);
  store.set({ conn: "disconnected", authed: false });
  onChatPrefsDisconnect(store, aliveAt);

  setPinnedChats({ store, send }, [PEER_KEY]);
  store.set({ conn: "connected", authed: true });
  // `dm:a` was this device's own pin, since removed, so only `dm:theirs` is joined in.
  receive({ type: "prefs", chat_pins: ["dm:theirs", "dm:a"] });
  expect(store.get().pinned).toEqual([PEER_KEY, "dm:theirs"]);
});
