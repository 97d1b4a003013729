import { expect, test, vi } from "vitest";
import { membersOnDemand } from "../../core/async/late-bound";
import { deferredCommands } from "../../core/async/lazy-module";
import { type Attributes, buildElement } from "../../core/dom/build-element";
import { createAppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import { signedInStore } from "../../testing/app-store";
import { incoming, PEER, PEER_KEY } from "../../testing/messages";
import { createChatClickGuard } from "../gestures/click-guard";
import { createChatSelectionFeature } from "../selection/chat-selection";
import { createChatClickFeature } from "./chat-clicks";
import { type ChatSurfaceDeferredActions, createChatSurfaceDeferredActions } from "./deferred-actions";

/**
 * Only the first message has a reaction, and it is the user's own: pressing 👍 again takes it away,
 * while another emoji replaces it.
 */
const LINES = [incoming(1, { reactions: { counts: { "👍": 1 }, mine: "👍" } }), incoming(2), incoming(3)];

/** `whenLoaded` runs a click's action once the code for it is here. */
function chatColumn(state: Partial<AppState> = {}, whenLoaded = (act: () => void) => act()) {
  const store = signedInStore({ conversations: { [PEER_KEY]: LINES }, ...state });
  const layout = createAppLayout(document.body.appendChild(buildElement("div")), { iosStandalone: false });
  const calls: unknown[][] = [];
  // Elements are left out of the noted arguments, so expectations list plain values only. `push`
  // returns the new length, so `> 0` makes every noted call answer true, and a `send` counts as
  // successful.
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      calls.push([name, ...args.filter((arg) => !(arg instanceof Element))]) > 0;
  /** Stands in for a whole feature, noting whichever of its methods is called. */
  const feature = <Feature extends object>() => membersOnDemand<Feature>(note);
  const clickGuard = createChatClickGuard(layout.chat);

  // These are the real deferred actions, so the checks made before a feature is called, such as
  // being online, are tested too.
  const actions = createChatSurfaceDeferredActions({
    store,
    send: note("send"),
    chatSearch: feature(),
    pinnedMessagesUiActions: feature(),
    authRequestsActions: feature(),
    groupBoardJoinActions: feature(),
    roomInviteResponsesActions: feature(),
    openEmojiPopoverForReaction: note("openEmojiPopover"),
    fileOffersAccept: note("fileOffersAccept"),
    retryOwnFile: note("retryOwnFile"),
    beginFileDownload: note("beginFileDownload"),
    showToast: vi.fn(),
    closeModal: vi.fn(),
    closeMobileSidebar: vi.fn(),
    ensureIndexVisible: vi.fn(),
    jumpToChatMsgIdx: note("jumpToChatMsgIdx"),
    handleChatSelectionForward: vi.fn(),
    sendNow: vi.fn(),
  });
  createChatClickFeature({
    store,
    layout,
    clickGuard,
    selection: createChatSelectionFeature({ store }),
    mediaActions: feature(),
    navigation: feature(),
    chatSearch: feature(),
    requestMoreHistory: note("requestMoreHistory"),
    retryHistoryForSelected: note("retryHistoryForSelected"),
    markUserInput: vi.fn(),
    scheduleFocusComposer: vi.fn(),
    deferredActions: deferredCommands<ChatSurfaceDeferredActions>({
      // Takes the place of a lazy module: by default the actions are there at once, otherwise when
      // the test runs the call it kept.
      whenLoaded: (run) => whenLoaded(() => run(actions)),
    }),
  }).install();

  function clickInFirstLine(action: string, data: Attributes = {}): void {
    const button = buildElement("button", { "data-action": action, ...data });
    // Index 0 is the message with id 1, which is why the reactions and the picker in the cases
    // below name message 1.
    const line = buildElement("div", { "data-msg-idx": 0 }, [button]);
    layout.chatHost.replaceChildren(buildElement("div", { class: "chat-lines" }, [line]));
    button.click();
  }

  return { store, layout, calls, clickGuard, clickInFirstLine, jumpToPinnedMessage: actions.jumpToPinnedMessage };
}

const OFFLINE = { conn: "disconnected" } as const;
/**
 * Message 2 is left out on purpose: the tests of deleting and of the album depend on one message
 * being unselected.
 */
const SELECTING = { chatSelection: { key: PEER_KEY, ids: ["id:1", "id:3"] } };
/**
 * The dialog is about message 2 while the button is drawn in the line of message 1, so its case
 * shows that the dialog's message is the one used.
 */
const REACTIONS = { modal: { kind: "reactions", chatKey: PEER_KEY, msgId: 2 } } as const;
/**
 * There is no peer here. The case that accepts a join request adds one, and the case without it
 * expects no call.
 */
const INVITE = { "data-group-id": "g", "data-from": "p" };
const reaction = (id: number, emoji: string | null) => ["send", { type: "reaction_set", id, emoji }];
const block = ["send", { type: "block_set", peer: "p", value: true }];

// Being offline drops a reaction and a block, but the invitation is still declined. While messages
// are being selected, a reaction does nothing, yet a file still opens.
test.each<[string, Attributes, Partial<AppState>, unknown[][]]>([
  ["msg-react", { "data-emoji": "👍" }, {}, [reaction(1, null)]],
  ["msg-react", { "data-emoji": "🔥" }, {}, [reaction(1, "🔥")]],
  ["msg-react", { "data-emoji": "🔥" }, OFFLINE, []],
  ["msg-react", { "data-emoji": "🔥" }, SELECTING, []],
  ["modal-react-set", { "data-emoji": "👍" }, REACTIONS, [reaction(2, "👍")]],
  ["msg-react-add", {}, {}, [["openEmojiPopover", { key: PEER_KEY, msgId: 1 }]]],
  ["open-file-viewer", { "data-file-id": "f" }, SELECTING, [["handleOpenFileViewerClick"]]],
  ["group-invite-block", INVITE, {}, [block, ["declineGroupInvite", "g"]]],
  ["group-invite-block", INVITE, OFFLINE, [["declineGroupInvite", "g"]]],
  ["group-join-accept", { ...INVITE, "data-peer": "p" }, {}, [["acceptGroupJoin", "g", "p"]]],
  ["group-join-accept", INVITE, {}, []],
  ["chat-search-filter", {}, {}, [["setChatSearchFilter", "all"]]],
  ["user-open", { "data-user-id": "p" }, {}, [["openUserPage", "p"]]],
  ["chat-profile-open", {}, {}, [["openRightPanel", PEER]]],
  ["chat-profile-open", {}, { rightPanel: PEER }, [["closeRightPanel"]]],
  ["chat-history-more", {}, {}, [["requestMoreHistory"]]],
  ["chat-history-retry", {}, {}, [["retryHistoryForSelected", PEER]]],
])("%s with %j reaches the right feature, or none (%#)", (action, data, state, expected) => {
  const { calls, clickInFirstLine } = chatColumn(state);
  clickInFirstLine(action, data);
  expect(calls).toEqual(expected);
});

test("a reaction counts although its line is drawn anew before the code for it is here", () => {
  // Keeps the actions waiting, as a slow fetch would, until the loop below runs them.
  const waiting: (() => void)[] = [];
  const { layout, calls, clickInFirstLine } = chatColumn({}, (act) => waiting.push(act));
  clickInFirstLine("msg-react", { "data-emoji": "🔥" });
  // The clicked line is gone before the action runs, so the message has to be taken from what was
  // noted at the click.
  layout.chatHost.replaceChildren();
  for (const act of waiting) act();
  expect(calls).toEqual([reaction(1, "🔥")]);
});

test("the click that ends a gesture does nothing, even on a picture, while the next press counts at once", () => {
  const { layout, calls, clickGuard, clickInFirstLine } = chatColumn();
  clickGuard.suppressChatClickFor(800);
  clickInFirstLine("open-file-viewer", { "data-file-id": "f" });
  expect(calls).toEqual([]);
  // No time is allowed to pass, so it is this press that lifts the suppression and not its running
  // out.
  layout.chatHost.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  clickInFirstLine("open-file-viewer", { "data-file-id": "f" });
  expect(calls).toHaveLength(1);
});

test("the selection bar cancels and acts, but not through a disabled button", () => {
  const { store, layout } = chatColumn(SELECTING);

  function press(action: string, attributes: Attributes = {}): void {
    const button = buildElement("button", { "data-action": action, ...attributes }, [buildElement("span")]);
    layout.chatSelectionBar.replaceChildren(button);
    // The click starts at the span, as it would on an icon, so the handler has to find the button
    // above it. Calling `click()` on a disabled button would do nothing at all and so prove
    // nothing about the handler.
    button.firstChild?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  }

  // Were this button obeyed, messages 1 and 3 would be missing when the store is compared with
  // `LINES`.
  press("chat-selection-delete", { disabled: true });
  press("chat-selection-cancel");
  expect(store.get()).toMatchObject({ chatSelection: null, conversations: { [PEER_KEY]: LINES } });
  // Cancelling has cleared the selection, so it is set again for the delete that is meant to work.
  store.set(SELECTING);
  press("chat-selection-delete");
  // The selection held ids 1 and 3, so message 2, which is `LINES[1]`, is what remains.
  expect(store.get().conversations[PEER_KEY]).toEqual([LINES[1]]);
});

test("an album's toggle completes its selection, then clears it", () => {
  const { store, clickInFirstLine } = chatColumn(SELECTING);
  // The album spans indexes 0 to 2, thus all three messages. Two are selected already, so the
  // first click adds only `id:2`, at the end; the second finds the album complete and clears the
  // selection.
  const album = { "data-msg-idx": 2, "data-msg-group-start": 0, "data-msg-group-end": 2 };
  clickInFirstLine("msg-select-toggle", album);
  expect(store.get().chatSelection?.ids).toEqual(["id:1", "id:3", "id:2"]);
  clickInFirstLine("msg-select-toggle", album);
  expect(store.get().chatSelection).toBeNull();
});

test("the search footer is served too, and its date field does not toggle the results", () => {
  const { layout, calls } = chatColumn();
  // The field lies inside the row that toggles the results, so its click bubbles up through the
  // row's action.
  const date = buildElement("input", { id: "chat-search-date", value: "2026-01-02" });
  const row = buildElement("div", { "data-action": "chat-search-results-toggle" }, [date]);
  layout.chatSearchFooter.append(row);
  date.click();
  date.dispatchEvent(new Event("change", { bubbles: true }));
  row.click();
  // Three events make two calls: the field's click is ignored, its change sets the date, and the
  // click on the row itself toggles.
  expect(calls).toEqual([["setChatSearchDate", "2026-01-02"], ["toggleChatSearchResults"]]);
});

test("a press on a pin that is drawn ends the search for another", async () => {
  vi.useFakeTimers();
  // Only message 50 is loaded, so the jump to message 7 has to ask for it first, which is the
  // `send` expected below.
  const { store, calls, clickInFirstLine, jumpToPinnedMessage } = chatColumn({
    conversations: { [PEER_KEY]: [incoming(50)] },
  });
  jumpToPinnedMessage(PEER_KEY, 7);
  clickInFirstLine("chat-pinned-jump");
  // Message 7 arrives after the press. A search that was still going would find it now and add
  // `jumpToChatMsgIdx` to the calls.
  store.set({ conversations: { [PEER_KEY]: [incoming(7), incoming(50)] } });
  // Runs out whatever timers the search has left, so that a late jump would be noted before the
  // calls are compared.
  await vi.runAllTimersAsync();
  expect(calls.map(([name]) => name)).toEqual(["send", "jumpToActiveForSelected"]);
});
