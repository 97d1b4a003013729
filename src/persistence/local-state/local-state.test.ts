/*
 * Exercises how local state is restored at sign-in, saved after changes and kept consistent
 * between tabs, using the real save and load functions under fake timers. Tests seed the device,
 * build a signed-in store, hydrate it and read back the store or the device. Each justSignedIn
 * call makes a separate store and feature set over the same localStorage, so a second call stands
 * for a reload or for another tab. Hydration has to come before a flush is expected to write, and
 * the restart tests pass state through sessionStorage before it.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { DAY_MS } from "../../core/units";
import { signedInState, signedInStore, testStore } from "../../testing/app-store";
import { setPageHidden } from "../../testing/fakes/fake-tabs";
import { limitDeviceStorage } from "../../testing/fakes/storage-quota";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, outboxEntry, outgoing, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../testing/messages";
import { loadOutboxForUser, saveOutboxForUser } from "../outbox/outbox-store";
import { loadHistoryCacheForUser, saveHistoryCacheForUser } from "../snapshot/snapshot-store";
import { loadBoardScheduleForUser, saveBoardScheduleForUser } from "../stores/board-schedule";
import { savePinsForUser } from "../stores/chat-lists";
import { loadDraftsForUser, saveDraftsForUser } from "../stores/drafts";
import { saveFileTransfersForUser } from "../stores/file-transfers";
import { createLocalState } from "./local-state";
import { installPresenceTickAndFlush } from "./page-lifecycle";
import { applyRestartState, restartStateFeature } from "./restart-state";

/**
 * Reading the composer gives the input of the store, while setting it is only recorded, so a test
 * sees the field's text through the spy.
 */
function justSignedIn(overrides: Partial<AppState> = {}) {
  vi.useFakeTimers();
  const store = signedInStore(overrides);
  const setComposerText = vi.fn();
  const effects = { send: vi.fn(), catchUp: async () => false, reportIncident: vi.fn(), keepWhileHidden: vi.fn() };
  const composer = { getComposerText: () => store.get().input, setComposerText };
  return { store, setComposerText, ...createLocalState({ store, ...composer, ...effects }) };
}

test("hydration runs once, lets the state win, and shows the open chat's draft", () => {
  saveDraftsForUser(SELF_ID, { [PEER_KEY]: "stored", "dm:b": "stored" });
  savePinsForUser(SELF_ID, ["dm:a", "dm:b"]);
  const { store, hydration, setComposerText } = justSignedIn({ drafts: { "dm:b": "typed" }, pinned: ["dm:b"] });
  // The redraw takes the send button's state from the field.
  store.subscribe(() => expect(setComposerText).toHaveBeenCalledWith("stored"));
  expect([hydration.maybeHydrateLocalState(), hydration.maybeHydrateLocalState()]).toEqual([true, false]);
  expect(store.get()).toMatchObject({ drafts: { "dm:b": "typed" }, pinned: ["dm:b", "dm:a"], input: "stored" });
  expect(setComposerText).toHaveBeenCalledOnce();
});

test("a file that the server never accepted is failed after a reload, although another tab's snapshot lacks it", () => {
  const file = { kind: "file", name: "a.pdf", size: 1 } as const;
  const accepted = outgoing(1, { attachment: { ...file, fileId: "f" } });
  const offered = outgoing(2, { id: null, status: undefined, attachment: file });
  const closing = justSignedIn({ conversations: { [PEER_KEY]: [accepted, offered] } });
  closing.hydration.maybeHydrateLocalState();
  closing.savers.flushAll();
  // Overwrites the snapshot that flushAll has just written, as a tab without the offered file
  // would. The line can then return only from what was stored apart from the snapshot.
  saveHistoryCacheForUser(SELF_ID, signedInState({ conversations: { [PEER_KEY]: [accepted] } }));

  const { store, hydration } = justSignedIn();
  hydration.maybeHydrateLocalState();
  expect(store.get().conversations[PEER_KEY]?.map(({ status }) => status)).toEqual(["sent", "error"]);
});

test("files accepted after the chats were last stored are left to the history, but for broken uploads", () => {
  const names = ["arrived", "broken", "waiting"];
  const lines = names.map((localId, index) =>
    outgoing(index, { id: null, status: undefined, attachment: { kind: "file", localId, name: "a.jpg", size: 1 } }),
  );
  // The three lines look alike in the snapshot; only the transfers tell them apart. The uploaded
  // one is dropped, the failed one takes over its file id, and the one without a transfer becomes
  // a plain error.
  saveHistoryCacheForUser(SELF_ID, signedInState({ conversations: { [PEER_KEY]: lines } }));
  const upload = { direction: "out", name: "a.jpg", size: 1 } as const;
  saveFileTransfersForUser(SELF_ID, [
    fileTransfer({ ...upload, localId: "arrived", id: "f1", status: "uploaded" }),
    fileTransfer({ ...upload, localId: "broken", id: "f2", status: "error" }),
  ]);

  const { store, hydration } = justSignedIn();
  hydration.maybeHydrateLocalState();
  expect(store.get().conversations[PEER_KEY]).toEqual([
    { ...lines[1], status: "error", attachment: { ...lines[1]?.attachment, fileId: "f2" } },
    { ...lines[2], status: "error" },
  ]);
});

test("hydration squares the stored outbox with the stored lines", () => {
  const failed = unsent("no entry", { status: "error" });
  const lines = [outgoing(1, { localId: "accepted" }), failed, unsent("written", { status: "sending" })];
  saveHistoryCacheForUser(SELF_ID, signedInState({ conversations: { [PEER_KEY]: lines } }));
  const entries = ["accepted", "written", "no line"].map((id) => outboxEntry(id, { status: "sending" }));
  saveOutboxForUser(SELF_ID, { [PEER_KEY]: entries });

  const { store, hydration } = justSignedIn();
  hydration.maybeHydrateLocalState();
  const { outbox, conversations } = store.get();
  // The line of "accepted" has an id, so its entry goes. The other two entries were stored as
  // sending, but no send survives a reload, so both lines come back as queued, and "no line" gets
  // one at the end.
  expect(outbox[PEER_KEY]).toEqual([outboxEntry("written"), outboxEntry("no line")]);
  expect(conversations[PEER_KEY]?.map(({ localId, status }) => `${localId}: ${status}`)).toEqual([
    "accepted: sent",
    "no entry: error",
    "written: queued",
    "no line: queued",
  ]);
});

test("nothing is saved before hydration, and afterwards a burst of changes is saved once it ends", () => {
  const outbox = { [PEER_KEY]: [outboxEntry("a")] };
  saveOutboxForUser(SELF_ID, outbox);
  const { store, savers, hydration } = justSignedIn();
  // The state is still empty here; a flush that wrote it would wipe out the stored outbox.
  savers.flushAll();
  expect(loadOutboxForUser(SELF_ID)).toEqual(outbox);

  hydration.maybeHydrateLocalState();
  // The second change comes 419 ms after the first and starts the delay of 420 ms anew. At 838 ms
  // nothing is stored yet; the one millisecond below makes it 839, which is 420 after the second
  // change.
  for (const text of ["a", "ab"]) {
    store.set({ drafts: { [PEER_KEY]: text } });
    vi.advanceTimersByTime(419);
  }
  expect(loadDraftsForUser(SELF_ID)).toEqual({});
  vi.advanceTimersByTime(1);
  expect(loadDraftsForUser(SELF_ID)).toEqual({ [PEER_KEY]: "ab" });
});

test("the chats are stored soon after a failure and an answer, which only they tell of, and otherwise seldom", () => {
  const { store, savers, hydration } = justSignedIn();
  hydration.maybeHydrateLocalState();
  const savedAfter = (line: ChatMessage, delayMs: number) => {
    store.set({ conversations: { [PEER_KEY]: [...(store.get().conversations[PEER_KEY] ?? []), line] } });
    savers.scheduleSaveHistoryCache();
    vi.advanceTimersByTime(delayMs);
    return loadHistoryCacheForUser(SELF_ID).conversations[PEER_KEY]?.length ?? 0;
  };
  expect(savedAfter(unsent("a", { status: "error" }), 650)).toBe(1);
  expect(savedAfter(unsent("b", { reply: { id: 1, text: "hi" } }), 650)).toBe(2);
  // An ordinary message waits longer, and later ones do not restart the delay: 15,000, 14,000 and
  // 1,000 ms add up to 30,000 after the first, and then all five lines are stored at once.
  expect([savedAfter(incoming(1), 15_000), savedAfter(incoming(2), 14_000), savedAfter(incoming(3), 1000)]).toEqual([
    2, 2, 5,
  ]);
});

test("an answer that arrives right after its chat was stored does not pass for a waiting one", () => {
  const { store, savers, hydration } = justSignedIn();
  hydration.maybeHydrateLocalState();
  const reply = { reply: { id: 1, text: "hi" }, localId: "a" };
  function show(line: ChatMessage): void {
    store.set({ conversations: { [PEER_KEY]: [line] } });
    savers.scheduleSaveHistoryCache();
  }
  show(incoming(1));
  vi.advanceTimersByTime(650);
  show(unsent("a", reply));
  // Stores the answer while it has no id. If the arrival below were saved at the pace of ordinary
  // messages, a reload within that time would find the answer still waiting.
  savers.flushAll();
  show(outgoing(2, reply));
  vi.advanceTimersByTime(650);
  expect(loadHistoryCacheForUser(SELF_ID).conversations[PEER_KEY]).toMatchObject([{ id: 2, status: "sent" }]);
});

test("on a full device a page that closes keeps its drafts and its failed messages", () => {
  limitDeviceStorage(25_000);
  const failed = unsent("a", { status: "error" });
  const received = Array.from({ length: 200 }, (_, index) => incoming(index + 1));
  const conversations = { [PEER_KEY]: [failed, ...received] };
  const { store, savers, hydration } = justSignedIn({ conversations });
  hydration.maybeHydrateLocalState();
  // Stores the chats first, so that the draft of 22,000 characters has to find room beside them
  // under a limit of 25,000. What gives way are the received messages, which can be fetched again;
  // the failed one exists only here.
  savers.flushAll();
  const drafts = { "dm:b": "x".repeat(22_000) };
  store.set({ drafts });
  savers.flushAll();
  expect(loadDraftsForUser(SELF_ID)).toEqual(drafts);
  expect(loadHistoryCacheForUser(SELF_ID).conversations[PEER_KEY]).toEqual([failed]);
});

test("a text that was sent is no draft from that moment, also for another tab that is editing a message", () => {
  // During an edit the field holds the edited message, and prevDraft keeps the draft to put back
  // afterwards. It must be emptied too, or ending the edit would bring the sent text back.
  const editing = { key: PEER_KEY, id: 1, prevDraft: "hi" };
  const { store, savers, hydration, onStorageChange } = justSignedIn({ drafts: { [PEER_KEY]: "hi" }, editing });
  hydration.maybeHydrateLocalState();
  savers.flushAll();
  saveDraftsForUser(SELF_ID, {});
  onStorageChange(`tolvira_chat_drafts_v1:${SELF_ID}`);
  expect(store.get()).toMatchObject({ drafts: {}, editing: { prevDraft: "" } });

  store.set({ drafts: { [PEER_KEY]: "next" } });
  savers.flushAll();
  store.set({ drafts: {} });
  // Only the outbox is flushed, so this proves that the emptied draft is stored along with it and
  // not 420 ms later.
  savers.flushSaveOutbox();
  expect(loadDraftsForUser(SELF_ID)).toEqual({});
});

type Tab = ReturnType<typeof justSignedIn>;
// On localStorage.clear() browsers send other tabs a storage event whose key is null. The second
// row covers a tab that gets no event and has to find the loss while saving.
test.each([
  ["is told", ({ onStorageChange }: Tab) => onStorageChange(null)],
  ["saves, where no tab is told", ({ savers }: Tab) => savers.flushAll()],
])("deleted browser data is stored again by the first tab that %s, and a late tab brings nothing back", (_, notice) => {
  const drafts = { [PEER_KEY]: "draft" };
  const later = { scheduleAt: Date.now() + DAY_MS, createdAt: Date.now() };
  const boardScheduledPosts = [{ id: "p", boardId: "b", text: "post", ...later }];
  const answer = unsent("a", { reply: { id: 1, text: "hi" } });
  const fileTransfers = [fileTransfer({ id: "f", direction: "out", status: "error", error: "upload_failed" })];
  saveDraftsForUser(SELF_ID, drafts);
  savePinsForUser(SELF_ID, ["dm:a"]);
  saveBoardScheduleForUser(SELF_ID, boardScheduledPosts);
  saveFileTransfersForUser(SELF_ID, fileTransfers);
  saveHistoryCacheForUser(SELF_ID, signedInState({ conversations: { [PEER_KEY]: [answer] } }));
  saveOutboxForUser(SELF_ID, { [PEER_KEY]: [outboxEntry("a")] });
  function openTab() {
    const tab = justSignedIn();
    tab.hydration.maybeHydrateLocalState();
    tab.savers.flushAll();
    return tab;
  }
  const [first, late] = [openTab(), openTab()];

  localStorage.clear();
  notice(first);
  const stored = openTab().store.get();
  expect(stored).toMatchObject({ drafts, pinned: ["dm:a"], boardScheduledPosts, fileTransfers: [{ id: "f" }] });
  expect([stored.outbox[PEER_KEY], stored.conversations[PEER_KEY]]).toMatchObject([[{ localId: "a" }], [answer]]);

  // The first tab now deletes for good. The late one still holds the old values and learns of the
  // clearing only afterwards; it has to take over the emptied lists instead of storing its own.
  first.store.set({ drafts: {}, pinned: [] });
  first.savers.flushAll();
  saveBoardScheduleForUser(SELF_ID, []);
  notice(late);
  late.savers.flushAll();
  expect(late.store.get()).toMatchObject({ drafts: {}, pinned: [] });
  expect([loadDraftsForUser(SELF_ID), loadBoardScheduleForUser(SELF_ID)]).toEqual([{}, []]);
});

test("for a second user who is new on the device, nothing passes for deleted", () => {
  const { store, hydration, savers } = justSignedIn();
  hydration.maybeHydrateLocalState();
  savers.flushAll();

  hydration.resetLoadedForUser();
  store.set({ selfId: "new" });
  hydration.maybeHydrateLocalState();
  // Written by another tab after this one read an empty device. Were that emptiness taken for
  // deleted data, the flush would put this tab's empty drafts over these.
  const drafts = { [PEER_KEY]: "from another tab" };
  saveDraftsForUser("new", drafts);
  savers.flushAll();
  expect(loadDraftsForUser("new")).toEqual(drafts);
});

test("hiding the page flushes and stops the presence tick; showing it ticks at once", () => {
  const { store } = justSignedIn();
  const flush = vi.fn();
  installPresenceTickAndFlush(store, flush);
  vi.advanceTimersByTime(30_000);
  setPageHidden(true);
  // A minute while hidden adds no tick: the one counted below is from the 30 seconds before, and
  // the single flush is from the hiding.
  vi.advanceTimersByTime(60_000);
  expect([store.get().presenceTick, flush.mock.calls.length]).toEqual([1, 1]);
  setPageHidden(false);
  expect(store.get().presenceTick).toBe(2);
});

test.each([
  [SELF_ID, { input: "draft", page: "files", selected: { kind: "dm", id: PEER_ID }, profileDraftStatus: "typed" }],
  ["other", { input: "", page: "main", selected: null, profileDraftStatus: "" }],
])("what a reload carries over is kept only for its owner: %s signs in", (selfId, expected) => {
  const editing = { key: PEER_KEY, id: 1, prevDraft: "draft" };
  const profiles = { [SELF_ID]: { id: SELF_ID, bio: "saved" } };
  // The bio equals the saved profile and is not carried over; the status differs from it, so it
  // is. The text typed into the edited message is given up for prevDraft, and the edit itself
  // ends.
  const form = { profiles, profileDraftBio: "saved", profileDraftStatus: "typed" };
  restartStateFeature.save(signedInState({ input: "edited", editing, page: "files", ...form }));
  const store = testStore({ authRememberedId: SELF_ID });
  const setComposerText = vi.fn();
  applyRestartState(store, setComposerText);
  expect(sessionStorage.getItem("tolvira_restart_state_v1")).toBeNull();

  store.set({ selfId, authed: true });
  expect(store.get()).toMatchObject({ ...expected, editing: null, profileDraftBio: "" });
  expect(setComposerText).toHaveBeenLastCalledWith(expected.input);
});

test.each([
  ["", "sent"],
  ["draft, changed", "changed"],
  ["draft", "left alone"],
])("a reload shows %j when another tab has meanwhile %s the draft", (draft) => {
  saveDraftsForUser(SELF_ID, { [PEER_KEY]: "draft" });
  // When the restart state is saved, the device holds the same draft, so only the input travels.
  // Had the draft travelled too, it would win over the other tab's change. The pin is not carried
  // over either.
  restartStateFeature.save(signedInState({ input: "draft", drafts: { [PEER_KEY]: "draft" }, pinned: ["dm:a"] }));
  saveDraftsForUser(SELF_ID, draft ? { [PEER_KEY]: draft } : {});

  const { store, hydration } = justSignedIn({ authRememberedId: SELF_ID });
  applyRestartState(store, vi.fn());
  hydration.maybeHydrateLocalState();
  expect(store.get()).toMatchObject({ input: draft, drafts: draft ? { [PEER_KEY]: draft } : {}, pinned: [] });
});

test("drafts that the device had no room for travel with the restart", () => {
  saveDraftsForUser(SELF_ID, { [PEER_KEY]: "old", "dm:b": "stored" });
  const drafts = { [PEER_KEY]: "new", "dm:b": "stored", "dm:c": "other" };
  // The drafts are compared with the device at this moment: "new" differs from "old" and "dm:c" is
  // unknown there, so both travel; "dm:b" is already stored and stays behind.
  restartStateFeature.save(signedInState({ input: "new", drafts }));
  saveDraftsForUser(SELF_ID, { [PEER_KEY]: "old" });

  const { store, hydration } = justSignedIn({ authRememberedId: SELF_ID });
  applyRestartState(store, vi.fn());
  hydration.maybeHydrateLocalState();
  expect(store.get()).toMatchObject({ input: "new", drafts: { [PEER_KEY]: "new", "dm:c": "other" } });
  // Another tab has removed this draft since; carried along, it would have come back.
  expect(store.get().drafts).not.toHaveProperty("dm:b");
});
