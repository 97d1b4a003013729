/*
 * Draws whole chats into a real layout and checks what ends up in the page after changes of the
 * store. A helper opens a chat, redraws it on each store change and adds the scrolling features,
 * so the tests mostly set state and then look at the elements. They cover the window of drawn
 * lines, the divider before unread messages, file transfers, the bars around the chat and the
 * actions of a selection. Many of them depend on the order of the store changes, which stands for
 * the order in which news reaches the client.
 */
import { expect, test, vi } from "vitest";
import { requireElement } from "../core/dom/require-element";
import { createAppLayout } from "../core/layout/app-layout";
import type { AppState } from "../core/model/app-state";
import type { FileTransfer } from "../core/model/files";
import type { ChatMessage } from "../core/model/message";
import { patchHistorySync, withAllHistoryPending } from "../persistence/history/history-sync";
import { confirmedNow } from "../persistence/history/merge-page";
import { signedInStore } from "../testing/app-store";
import { incoming, PEER_ID, PEER_KEY, unsent } from "../testing/messages";
import { type ChatAuxSurface, createAuxMounts } from "./bars/aux-mounts";
import { createChatRenderer } from "./render-chat";
import { createChatJumpFeature } from "./scroll/chat-jump";
import { setStickyBottom } from "./scroll/sticky-bottom";
import { CHAT_RENDERED_EVENT } from "./scroll/viewport-runtime";
import { createVirtualHistoryFeature } from "./scroll/virtual-history";

/**
 * Ids start at 1 and indexes at 0, so the message at index 9 has id 10.
 */
const series = (count: number) => Array.from({ length: count }, (_, index) => incoming(index + 1));

/**
 * By default the code of the bars never finishes loading, so their placeholders stay. The small
 * limits let a few dozen messages be enough to bring the window into play: above 32 messages, 24
 * are drawn.
 */
function openChat(
  msgs: ChatMessage[],
  overrides: Partial<AppState> = {},
  fetchAux = () => new Promise<ChatAuxSurface>(() => {}),
  limits = { threshold: 32, windowSize: 24, overscan: 8 },
) {
  const layout = createAppLayout(document.body, { iosStandalone: false });
  const store = signedInStore({
    conversations: { [PEER_KEY]: msgs },
    historyLoaded: { [PEER_KEY]: true },
    ...overrides,
  });
  const { renderChat, drawRest } = createChatRenderer({ layout, limits, auxMounts: createAuxMounts(fetchAux) });
  const redraws = vi.fn();
  renderChat(store.get());
  store.subscribe(() => renderChat(store.get()));
  // Added after the first drawing, so `redraws` counts later ones only.
  layout.chatHost.addEventListener(CHAT_RENDERED_EVENT, redraws);

  // Indexes of the first and last drawn lines, both NaN when none is drawn. The lines between them
  // are not checked.
  function drawnRange(): number[] {
    const lines = [...layout.chatHost.querySelectorAll<HTMLElement>(".msg")];
    return [lines[0], lines.at(-1)].map((line) => Number(line?.dataset.msgIdx));
  }

  return {
    ...layout,
    store,
    redraws,
    drawnRange,
    drawRest,
    ...createVirtualHistoryFeature({ store, limits, ...layout }),
  };
}

// At the threshold of 32 all lines are drawn; one more and only the last 24 are, from 33 - 24 = 9.
// An open search without a query changes nothing, but with one the whole chat is drawn.
test.each([
  [32, "", [0, 31]],
  [33, "", [9, 32]],
  [33, "message", [0, 32]],
])("of %i messages, with the query '%s', those at %j are drawn", (count, chatSearchQuery, range) => {
  expect(openChat(series(count), { chatSearchOpen: true, chatSearchQuery }).drawnRange()).toEqual(range);
});

test("a jump draws the window around its message, even from the bottom", () => {
  const chat = openChat(series(1000));
  chat.ensureIndexVisible(PEER_KEY, 1000, 10, false);
  // The chat was at the bottom, where the window is 976 to 999. Message 10 is so near the start
  // that its window of 24 begins at 0.
  expect(chat.drawnRange()).toEqual([0, 23]);
});

// A chat of 120 messages is well below the threshold of 320, so the short first range is not the
// virtual window: the newest 50 come first, from 120 - 50 = 70, and the rest is put off. Either
// time passing or a jump to a line not yet drawn brings it in.
test.each<[string, (chat: ReturnType<typeof openChat>) => unknown]>([
  ["the first frame", () => vi.advanceTimersByTime(100)],
  ["a jump", (chat) => createChatJumpFeature(chat).jumpToDrawnMessage(3)],
])("a long chat opens with its newest lines, even through redraws, and draws the others for %s", (_, goOn) => {
  vi.useFakeTimers();
  const chat = openChat(series(119), {}, undefined, { threshold: 320, windowSize: 240, overscan: 80 });
  chat.store.set({ conversations: { [PEER_KEY]: series(120) } });
  // Kept to show that the older lines are added around this element: it would be disconnected if
  // the chat were built anew.
  const newest = chat.chatHost.querySelector('[data-msg-idx="119"]');
  expect(chat.drawnRange()).toEqual([70, 119]);

  goOn(chat);
  expect(chat.drawnRange()).toEqual([0, 119]);
  expect(newest?.isConnected).toBe(true);
  expect(chat.chatHost.querySelector("[data-virtual-spacer]")).toBeNull();
});

/** Lays the lines out one below the other, each as high as a spacer expects, and scrolls a message to the top. */
function scrollableChat(count: number) {
  const ROW_PX = 56;
  // Date is faked along with the timers so that a test can set the clock back. Clocks not listed
  // here, such as performance.now, stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  const chat = openChat(series(count));
  const host = chat.chatHost;
  // A spacer's height is read from its inline style. Anything else that is not a message, such as
  // a divider, counts as 0.
  const heightOf = (item: Element) =>
    item.matches(".msg") ? ROW_PX : Number(/height: (\d+)/.exec(item.getAttribute("style") ?? "")?.[1] ?? 0);
  vi.spyOn(host, "scrollHeight", "get").mockReturnValue(count * ROW_PX);
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
    // The visible part of the chat is four lines high and its top lies at 0, so a line's top is
    // measured from there.
    if (this === host) return new DOMRect(0, 0, 0, 4 * ROW_PX);
    const siblings = [...(this.parentElement?.children ?? [])];
    // A line's top is the sum of all heights before it, less what has been scrolled. It is worked
    // out on each call, so it stays right after the window has moved.
    const top = siblings.slice(0, siblings.indexOf(this)).reduce((sum, item) => sum + heightOf(item), 0);
    return new DOMRect(0, top - host.scrollTop, 0, heightOf(this));
  });

  function scrollTo(index: number): void {
    // One pixel into the line, so that the line before it has fully left the view and does not
    // count as the first visible one.
    host.scrollTop = index * ROW_PX + 1;
    // Marks the reader as having left the bottom, since no real scroll event does so here.
    setStickyBottom(host, PEER_KEY, false);
    chat.maybeUpdateVirtualWindow();
  }

  return { ...chat, scrollTo };
}

// The first scroll moves the window to 500 - 8 = 492. The second comes too soon after it and
// changes nothing at once, yet no further scroll follows, so the move to 100 - 8 = 92 has to come
// from a timer.
test("a drag that ends right after a move of the window still gets its lines", () => {
  const chat = scrollableChat(1000);
  chat.scrollTo(500);
  chat.scrollTo(100);
  expect(chat.drawnRange()).toEqual([492, 515]);
  vi.advanceTimersByTime(120);
  expect(chat.drawnRange()).toEqual([92, 115]);
});

test("the window follows the reader also after the device's clock was set back", () => {
  const chat = scrollableChat(1000);
  chat.scrollTo(500);
  // One hour back. If the pause between two moves were reckoned from this clock alone, the next
  // one would be an hour away instead of within 120 ms.
  vi.setSystemTime(Date.now() - 3_600_000);
  chat.scrollTo(100);
  vi.advanceTimersByTime(120);
  expect(chat.drawnRange()).toEqual([92, 115]);
});

test("the stored start follows a reader who has left the bottom within the last window", () => {
  const chat = scrollableChat(1000);
  chat.scrollTo(985);
  // 985 - 8 would be 977, but a window of 24 among 1000 messages can start no later than 976. The
  // stored start has to be the same as the drawn one.
  expect([chat.drawnRange()[0], chat.store.get().historyVirtualStart[PEER_KEY]]).toEqual([976, 976]);
});

// Three are unread, yet the copy at hand holds either just the newest message or none of the
// three. The divider must show at once and then find its place when the history comes.
test.each([
  ["a preview", [incoming(9)]],
  ["a stored copy without them", series(6)],
])("three unread messages get their divider though the chat opened on %s", (_, held) => {
  const friend = { id: PEER_ID, online: true, unread: 3, last_seen_at: null };
  const chat = openChat(held, { friends: [friend], historyPreviewOnly: { [PEER_KEY]: true } });
  expect(chat.chatHost.querySelector(".msg-unread")?.textContent).toBe("Непрочитанные");
  // Opening the chat has marked it as read, so the unread count is gone before the messages are
  // loaded. The divider has to be placed from what was known at the opening.
  chat.store.set({ friends: [{ ...friend, unread: 0 }], lastRead: { [PEER_KEY]: { id: 9 } } });
  // Of nine messages the last three are new, so the divider stands before 7. The tenth arrives
  // while the chat is open and must not move it.
  for (const count of [9, 10]) {
    chat.store.set({ conversations: { [PEER_KEY]: series(count) }, historyPreviewOnly: {} });
    expect(chat.chatHost.querySelector(".msg-unread + .msg")?.getAttribute("data-msg-id")).toBe("7");
  }
});

test("a loaded chat that is opened before its catch-up gets the divider at the messages it missed", () => {
  const friend = { id: PEER_ID, online: true, unread: 3, last_seen_at: null };
  const chat = openChat(series(6), { friends: [friend], selected: null });
  // The history was confirmed once and is then marked as pending, as after a lost connection. This
  // comes before the chat is selected, so it is opened with a copy that is known to lag behind.
  chat.store.set((state) => withAllHistoryPending(patchHistorySync(state, PEER_KEY, confirmedNow())));
  chat.store.set({ selected: { kind: "dm", id: PEER_ID } });
  chat.store.set({ friends: [{ ...friend, unread: 0 }], lastRead: { [PEER_KEY]: { id: 9 } } });
  for (const count of [9, 10]) {
    const conversations = { [PEER_KEY]: series(count) };
    // The missed messages and the confirmation that the history is up to date arrive in a single
    // change, so no drawing happens between the two.
    chat.store.set((state) => patchHistorySync({ ...state, conversations }, PEER_KEY, confirmedNow()));
    expect(chat.chatHost.querySelector(".msg-unread + .msg")?.getAttribute("data-msg-id")).toBe("7");
  }
});

test("a chat that is opened before the server has told of its unread messages still gets their divider", () => {
  const friend = { id: PEER_ID, online: true, unread: 0, last_seen_at: null };
  const chat = openChat(series(6), { friends: [friend], selected: null, lastRead: { [PEER_KEY]: { id: 6 } } });
  chat.store.set((state) => withAllHistoryPending(patchHistorySync(state, PEER_KEY, confirmedNow())));
  chat.store.set({ selected: { kind: "dm", id: PEER_ID } });
  // The count arrives only after the opening, when the chat is already on screen with nothing
  // unread. With 1 to 6 held and read, the three missed ones are 7, 8 and 9.
  chat.store.set({ friends: [{ ...friend, unread: 3 }] });
  const conversations = { [PEER_KEY]: series(9) };
  chat.store.set((state) => patchHistorySync({ ...state, conversations }, PEER_KEY, confirmedNow()));
  expect(chat.chatHost.querySelector(".msg-unread + .msg")?.getAttribute("data-msg-id")).toBe("7");
});

// Message 6 came in live, but the last reported read is still 5 and the friend still counts one
// unread. After the drop, 7 and 8 are the missed ones, so the divider belongs before 7 and not
// before 6.
test("messages missed in a drop get a divider of their own, though the last one before it was not yet reported", () => {
  const friend = { id: PEER_ID, online: true, unread: 1, last_seen_at: null };
  const chat = openChat(series(5), { lastRead: { [PEER_KEY]: { id: 5 } } });
  chat.store.set({ friends: [friend], conversations: { [PEER_KEY]: series(6) } });
  chat.store.set((state) => withAllHistoryPending(patchHistorySync(state, PEER_KEY, confirmedNow())));
  const conversations = { [PEER_KEY]: series(8) };
  chat.store.set((state) => patchHistorySync({ ...state, conversations }, PEER_KEY, confirmedNow()));
  expect(chat.chatHost.querySelector(".msg-unread + .msg")?.getAttribute("data-msg-id")).toBe("7");
});

// The last column is the message after the divider: 7 when the old divider stays, 8 when it is
// over and the message missed since then gets a new one. The second and third columns set what
// differs: the connection's state and whether this tab is in view.
test.each([
  ["is over when this tab gives its own connection up", { netLeader: true }, "visible", "8"],
  ["is over in an outage", { isOutage: true }, "visible", "8"],
  ["is over behind another tab", {}, "hidden", "8"],
  ["stays while another tab hands its connection over", {}, "visible", "7"],
] as const)("a divider that was read past %s", (_, connection, visibility, first) => {
  // The tab starts out hidden, so message 7 arrives unseen and gets a divider.
  const look = vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  const chat = openChat(series(6), { netLeader: false, lastRead: { [PEER_KEY]: { id: 6 } } });
  chat.store.set((state) => patchHistorySync(state, PEER_KEY, confirmedNow()));
  chat.store.set({ conversations: { [PEER_KEY]: series(7) } });
  look.mockReturnValue(visibility);
  // The divider's message is now read, and the change of connection arrives in the same step. Only
  // after that is the history marked as pending, and message 8 comes with the confirmation.
  chat.store.set({ ...connection, lastRead: { [PEER_KEY]: { id: 7 } } });
  chat.store.set(withAllHistoryPending);
  const conversations = { [PEER_KEY]: series(8) };
  chat.store.set((state) => patchHistorySync({ ...state, conversations }, PEER_KEY, confirmedNow()));
  expect(chat.chatHost.querySelector(".msg-unread + .msg")?.getAttribute("data-msg-id")).toBe(first);
});

// Messages 7 and 8 arrive while the history is still pending, and another tab's reading mark of 8
// comes before the confirmation. By the time the answer is in, nothing is unread, so the divider
// must not appear in hindsight.
test("what another tab has read before the server's answer is here gets no divider", () => {
  const chat = openChat(series(6), { lastRead: { [PEER_KEY]: { id: 6 } } });
  chat.store.set((state) => patchHistorySync(state, PEER_KEY, confirmedNow()));
  vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  chat.store.set(withAllHistoryPending);
  chat.store.set({ conversations: { [PEER_KEY]: series(8) } });
  chat.store.set({ lastRead: { [PEER_KEY]: { id: 8 } } });
  chat.store.set((state) => patchHistorySync(state, PEER_KEY, confirmedNow()));
  expect(chat.chatHost.querySelector(".msg-unread")).toBeNull();
});

const file = { name: "a.zip", size: 9 };
/**
 * The file id is the same as the transfer's id below, which is how the two are matched.
 */
const fileMessage = (id: number) => incoming(id, { attachment: { kind: "file", fileId: "f", ...file } });
const transfer: FileTransfer = {
  ...file,
  localId: "t",
  id: "f",
  direction: "in",
  peer: PEER_ID,
  room: null,
  status: "downloading",
  progress: 0,
};

// With 61 messages the chat opens on the newest 50, and the older ones are still to come when
// progress reaches 50. Drawing them must use the present state and not the one from the opening,
// or the line would fall back to 0%.
test("progress made before a chat's older lines are drawn is not undone by them", () => {
  vi.useFakeTimers();
  const limits = { threshold: 320, windowSize: 240, overscan: 80 };
  const chat = openChat([...series(60), fileMessage(61)], { fileTransfers: [transfer] }, undefined, limits);
  chat.store.set({ fileTransfers: [{ ...transfer, progress: 50 }] });
  vi.advanceTimersByTime(100);
  expect(chat.drawnRange()).toEqual([0, 60]);
  expect(chat.chatHost.textContent).toContain("Скачивание 50%");
});

// Progress comes often, so it is written into the line that is already there: the new percentage
// shows although no drawing was announced. A change of status does alter the line's structure, and
// it must redraw exactly once.
test("typing and progress redraw nothing; a finished transfer does", () => {
  const chat = openChat([fileMessage(1)], { fileTransfers: [transfer] });
  chat.store.set({ input: "п" });
  chat.store.set({ fileTransfers: [{ ...transfer, progress: 50 }] });
  expect(chat.chatHost.textContent).toContain("Скачивание 50%");
  expect(chat.redraws).not.toHaveBeenCalled();
  chat.store.set({ fileTransfers: [{ ...transfer, status: "complete" }] });
  expect(chat.redraws).toHaveBeenCalledOnce();
});

// The message is drawn before its offer is known and has no button to accept it then. The offer
// alone, without any change of the conversation, must bring the button in.
test("an offer that is listed after its message was drawn can be accepted there", () => {
  const file = { name: "a.zip", size: 9 };
  const chat = openChat([incoming(1, { attachment: { kind: "file", fileId: "f", ...file } })]);
  chat.store.set({ fileOffersIn: [{ ...file, id: "f", from: PEER_ID, room: null }] });
  expect(chat.chatHost.querySelector(".file-action")?.textContent).toBe("Принять");
});

test("the search field keeps its element and focus as its tabs appear and messages come", () => {
  const chat = openChat(series(2), { chatSearchOpen: true });
  const input = requireElement(chat.chatTop, "#chat-search-input");
  input.focus();
  expect(chat.chatTop.querySelector("[role=tab]")).toBeNull();
  // Query, pin and message change together, so the tabs and the pinned bar appear around the field
  // in one drawing. Replacing the field there would lose the focus and what is being typed.
  chat.store.set({
    chatSearchQuery: "m",
    pinnedMessages: { [PEER_KEY]: [1] },
    conversations: { [PEER_KEY]: series(3) },
  });
  // The code behind the tabs never loads in this test, so they are drawn but cannot be used yet.
  expect(chat.chatTop.querySelectorAll("[role=tab]:disabled")).toHaveLength(5);
  expect(document.activeElement).toBe(input);
});

test("on a phone, where there is no Escape, the search's footer can close it", () => {
  const layout = createAppLayout(document.body, { iosStandalone: false });
  const { mountChatSearchSurface } = createAuxMounts(() => new Promise<ChatAuxSurface>(() => {}));
  const state = signedInStore({ chatSearchOpen: true }).get();
  const request = { layout, state, msgs: [], hits: [], activePos: 0 };
  // Both passes draw into the same layout, so the second also shows that the button left by the
  // first is taken away again.
  for (const mobileUi of [true, false]) {
    mountChatSearchSurface({ ...request, searchResultsOpen: false, mobileUi });
    expect(layout.chatSearchFooter.querySelector("[data-action=chat-search-close]") !== null).toBe(mobileUi);
  }
});

// What was hidden is the bar for the pins 5 and 7, noted as "5,7". Pinning 9 makes the list differ
// from that note, so the bar returns, here as its loading placeholder.
test("a hidden pinned bar comes back with the next pin", () => {
  const chat = openChat(series(9), { pinnedMessages: { [PEER_KEY]: [5, 7] }, pinnedBarHidden: { [PEER_KEY]: "5,7" } });
  expect(chat.chatTop.querySelector(".chat-pinned")).toBeNull();
  chat.store.set({ pinnedMessages: { [PEER_KEY]: [9, 5, 7] } });
  expect(chat.chatTop.textContent).toContain("Загрузка закрепа...");
});

test("a failed load of the bars is told, and the next attempt draws the latest request", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const surface = { renderPinnedSurface: vi.fn(), renderSearchDeferredSurface: vi.fn() };
  // The first load fails and each later one succeeds, so a failure must not be remembered for
  // good.
  const fetchAux = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue(surface);
  const chat = openChat(series(1), { chatSearchOpen: true, pinnedMessages: { [PEER_KEY]: [1] } }, fetchAux);
  expect(chat.chatSearchFooter.textContent).toBe("Загрузка поиска...");
  // No time passes, but the rejected promise gets to run its handlers, which replace the loading
  // texts.
  await vi.advanceTimersByTimeAsync(0);
  expect(chat.chatSearchFooter.textContent).toBe("Не удалось загрузить поиск");
  expect(chat.chatTop.textContent).toContain("Не удалось загрузить закреп");

  // Both changes come before the new attempt has finished. The search is then drawn once, with the
  // query "ab"; the request with "a" is outdated and must be dropped.
  for (const chatSearchQuery of ["a", "ab"]) chat.store.set({ chatSearchQuery });
  await vi.runAllTimersAsync();
  expect(surface.renderPinnedSurface).toHaveBeenCalled();
  expect(surface.renderSearchDeferredSurface.mock.calls.map(([{ state }]) => state.chatSearchQuery)).toEqual(["ab"]);
});

/**
 * The text is only the marker of a file, and the name is empty, so the file has to be recognised
 * by its attachment.
 */
const nameless = { text: "[file] x", attachment: { kind: "file", name: "", size: 1, fileId: "f" } } as const;

// Sent messages are selected by "id:" and unsent ones by "local:". A file offers a download where
// a text offers copying. A line planned for an hour ahead can be sent now, but one due within a
// second offers nothing, as it is about to go anyway.
test.each([
  ["a text", incoming(1), "id:1", "forward copy delete pin"],
  ["a nameless file", incoming(1, nameless), "id:1", "forward download delete pin"],
  ["a line scheduled for later", unsent("a", { scheduleAt: Date.now() + 3_600_000 }), "local:a", "send-now"],
  ["a line that is due", unsent("a", { scheduleAt: Date.now() + 1000 }), "local:a", ""],
])("the selection of %s offers its actions", (_, message, key, actions) => {
  const chat = openChat([message], { chatSelection: { key: PEER_KEY, ids: [key] } });
  // Disabled buttons are left out, so the expected text lists what can really be pressed, in the
  // order of the bar.
  const buttons = [...chat.chatSelectionBar.querySelectorAll<HTMLElement>(".chat-selection-action:not(:disabled)")];
  expect(buttons.map(({ dataset }) => dataset.action?.replace("chat-selection-", "")).join(" ")).toBe(actions);
  chat.store.set({ selected: null });
  // Leaving the chat must both hide the bar and empty it, so that no button of the old selection
  // stays in the page.
  expect(chat.chatSelectionBar.matches(".hidden:empty")).toBe(true);
});
