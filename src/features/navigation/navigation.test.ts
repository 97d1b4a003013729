/*
 * Tests how pages, chats and dialogs change the state together. Most tests build the page and chat
 * features on one signed-in store with a working composer input, and replace the network, sidebar
 * and scrolling by mocks. They then call the features as the app would, and check the state, the
 * text field and the calls that went out. The trimming of conversations and the rules for the
 * backdrop are tested directly as functions.
 */
import { describe, expect, test, vi } from "vitest";
import { createMediaQueries } from "../../core/layout/media-queries";
import type { AppState } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import type { ModalOf } from "../../core/model/dialogs/modal-state";
import { signedInState, signedInStore } from "../../testing/app-store";
import { incoming, outboxEntry, PEER, PEER_ID, PEER_KEY, unsent } from "../../testing/messages";
import { createComposerInputStateFeature } from "../composer/composer-input";
import { resolveOverlayClickAction } from "./back-rules";
import { createChatTargetSelectionFeature } from "./chat-target-selection";
import { createCloseModalFeature } from "./close-modal";
import { applyConversationLimits } from "./conversation-limits";
import { createActionModalRoutingFeature, createOpenChatFromSearchFeature } from "./open-at-message";
import { createPageNavigationFeature } from "./page-navigation";

const GROUP: ChatTarget = { kind: "group", id: "grp-1" };
const GROUP_KEY = "room:grp-1";

/**
 * The given text goes into the field alone and not into the state, so it stands for keystrokes
 * that are still to be committed. A test finds it in a draft or an edit only if the feature
 * commits before it switches.
 */
function setUp(state: Partial<AppState> = {}, composerText = "") {
  const store = signedInStore(state);
  const input = document.createElement("textarea");
  const { commitInputUpdate, setComposerText } = createComposerInputStateFeature({
    store,
    input,
    inputWrap: document.createElement("div"),
    markUserActivity: vi.fn(),
    scheduleBoardEditorPreview: vi.fn(),
  });
  input.value = composerText;
  const shared = {
    store,
    closeEmojiPopover: vi.fn(),
    closeMobileSidebar: vi.fn(),
    openNarrowSidebar: vi.fn(() => true),
  };
  const [send, resetCreateMembers, markChatAutoScroll] = [vi.fn(() => true), vi.fn(), vi.fn()];
  const pages = createPageNavigationFeature({ ...shared, send, resetCreateMembers, footer: document.body });
  const chats = createChatTargetSelectionFeature({
    ...shared,
    input,
    media: createMediaQueries(),
    markChatAutoScroll,
    commitInputUpdate,
    setComposerText,
    scheduleFocusComposer: vi.fn(),
    requestHistory: vi.fn(),
    maybeSendMessageRead: vi.fn(),
  });
  return { ...shared, ...pages, ...chats, input, send, resetCreateMembers, markChatAutoScroll };
}

describe("pages", () => {
  // Going to a page and back shows that the search and the panel were closed and not just hidden,
  // as they would otherwise be there again.
  test("leaving the main page closes the chat search and the right panel for good", () => {
    const { store, setPage } = setUp({
      chatSearchOpen: true,
      chatSearchQuery: "a",
      rightPanel: PEER,
    });
    setPage("search");
    setPage("main");
    expect(store.get()).toMatchObject({ chatSearchQuery: "", rightPanel: null });
  });

  // On the way back the tab follows the selected chat: a group leads to the groups, and with no
  // chat the menu stays.
  test.each([
    [GROUP, "groups"],
    [null, "menu"],
  ] as const)("a page turns the sidebar to its menu, and the way back to %o to the tab %s", (selected, tab) => {
    const { store, setPage } = setUp({ mobileSidebarTab: "groups", selected });
    setPage("group");
    expect(store.get().mobileSidebarTab).toBe("menu");
    setPage("main");
    expect(store.get().mobileSidebarTab).toBe(tab);
  });

  test("an empty main page opens the drawer, and a creation page is reset only when left", () => {
    const { setPage, openNarrowSidebar, resetCreateMembers } = setUp({ page: "group_create", selected: null });
    // The page is already open, so this call must neither reset the members nor open the drawer.
    setPage("group_create");
    expect(resetCreateMembers).not.toHaveBeenCalled();
    expect(openNarrowSidebar).not.toHaveBeenCalled();
    setPage("main");
    expect(resetCreateMembers).toHaveBeenCalledWith("group_create");
    expect(openNarrowSidebar).toHaveBeenCalled();
  });

  // Nothing is asked for without a connection. The group page asks only when a room is set, as in
  // the last row, where groupViewId is given.
  test.each([
    ["profile", {}, [{ type: "profile_get" }]],
    ["profile", { conn: "disconnected" }, []],
    ["sessions", {}, [{ type: "sessions_list" }]],
    ["group", {}, []],
    ["group", { page: "group", groupViewId: "grp-1" }, [{ type: "group_info", group_id: "grp-1" }]],
  ] as const)("entering %s with %o asks for %o", (page, state, frames) => {
    const { handleSetPage, send } = setUp(state);
    handleSetPage(page);
    // Each call has one frame as its argument, so the flattened calls are the list of frames in
    // the order of sending.
    expect(send.mock.calls.flat()).toEqual(frames);
  });

  // Records the room at each change of the store. If the page were set before its room, a null
  // would be among the recorded values and the set would differ.
  test("a room's page is never drawn without its room, which would empty the fields that its owner is filling in", () => {
    const { store, openGroupPage } = setUp({ page: "profile" });
    const drawn: (string | null)[] = [];
    store.subscribe(() => drawn.push(store.get().groupViewId));
    openGroupPage("grp-1");
    expect(new Set(drawn)).toEqual(new Set(["grp-1"]));
  });
});

describe("switching chats", () => {
  const editing = { key: PEER_KEY, id: 7, prevDraft: "unsent" };

  // The text "typed" becomes the draft of the old chat, and "stored" comes out of the drafts of
  // the group. The reply and the forward both start with the key of the old chat, so only the
  // forward may survive, under the new key.
  test("drafts swap, the reply is dropped, and the forward and the right panel follow", () => {
    const draft = { key: PEER_KEY, preview: "x" };
    const state = { drafts: { [GROUP_KEY]: "stored" }, replyDraft: draft, forwardDraft: draft, rightPanel: PEER };
    const { store, input, selectTarget, markChatAutoScroll } = setUp(state, "typed");
    selectTarget(GROUP);
    expect(input.value).toBe("stored");
    expect(store.get()).toMatchObject({
      input: "stored",
      drafts: { [PEER_KEY]: "typed" },
      replyDraft: null,
      forwardDraft: { key: GROUP_KEY },
      rightPanel: GROUP,
    });
    // True, because the group has neither loaded history nor lines.
    expect(markChatAutoScroll).toHaveBeenCalledWith(GROUP_KEY, true);
  });

  // A group opened from the menu is left for the tab that lists groups, while a tab of chats stays
  // as it was.
  test.each([
    ["menu", "groups"],
    ["contacts", "contacts"],
  ] as const)("a chat that is opened from the tab %s is left for the tab %s", (mobileSidebarTab, expected) => {
    const { store, selectTarget, clearSelectedTarget } = setUp({ mobileSidebarTab });
    selectTarget(GROUP);
    clearSelectedTarget();
    expect(store.get().mobileSidebarTab).toBe(expected);
  });

  test("choosing the open chat again changes nothing", () => {
    const { store, selectTarget } = setUp({ editing, chatSearchOpen: true }, "edited");
    const before = store.get();
    selectTarget(PEER);
    // The same object, and not just an equal one, so even the text in the field has not been
    // committed and the edit goes on.
    expect(store.get()).toBe(before);
  });

  // Leaving sets aside edit 7 with the text "edited", while the draft "unsent" stays in the
  // drafts. Coming back restores both, the draft as prevDraft, and takes the edit off the waiting
  // list.
  test.each([
    ["main", GROUP],
    ["profile", GROUP],
    ["main", null],
  ] as const)("going from %s to %o leaves an edit and the text from before it in their chat", (page, target) => {
    const drafts = { [PEER_KEY]: "unsent" };
    const { store, input, selectTarget, clearSelectedTarget } = setUp({ page, editing, drafts }, "edited");
    if (target) selectTarget(target);
    else clearSelectedTarget();
    expect(store.get()).toMatchObject({ editing: null, selected: target, input: "", drafts });
    expect(input.value).toBe("");
    selectTarget(PEER);
    expect(store.get()).toMatchObject({ editing, input: "edited", drafts, waitingEdits: {} });
    expect(input.value).toBe("edited");
  });

  // The status is emptied only while the state is authed, so the failure text outlives the switch
  // in the second row.
  test.each([
    ["connected", ""],
    ["disconnected", "Сообщение не отправлено"],
  ] as const)("while %s, another chat opens with the status «%s»", (conn, status) => {
    const { store, selectTarget } = setUp({ conn, status: "Сообщение не отправлено" });
    selectTarget(GROUP);
    expect(store.get().status).toBe(status);
  });

  // There are 352 lines, two unsent and 350 received with the ids 1 to 350. The newest 300
  // received ones start at id 51, which becomes the cursor, and the two unsent lines are kept on
  // top of the limit.
  test("other chats are cut, can be scrolled back, and keep what only this device has", () => {
    const lines = [
      unsent("w"),
      unsent("failed", { status: "error" }),
      ...Array.from({ length: 350 }, (_, index) => incoming(index + 1)),
    ];
    const state = signedInState({
      conversations: { [PEER_KEY]: lines },
      outbox: { [PEER_KEY]: [outboxEntry("w")] },
      historyHasMore: { [PEER_KEY]: false },
    });
    // The chat that is being entered is exempt, and with nothing to cut the very same state comes
    // back.
    expect(applyConversationLimits(state, PEER_KEY)).toBe(state);

    const cut = applyConversationLimits(state, GROUP_KEY);
    expect(cut.conversations[PEER_KEY]).toEqual([...lines.slice(0, 2), ...lines.slice(-300)]);
    expect(cut).toMatchObject({ historyCursor: { [PEER_KEY]: 51 }, historyHasMore: { [PEER_KEY]: true } });
    // The chat still has 302 lines, more than the limit, so it is looked at again. It must come
    // back as the same object, or each switch would change the state for nothing.
    expect(applyConversationLimits(cut, GROUP_KEY)).toBe(cut);

    // The message of a waiting edit may be an old one, and could not be changed without its line.
    const edited = { ...state, waitingEdits: { [PEER_KEY]: { id: 1, text: "" } } };
    expect(applyConversationLimits(edited, GROUP_KEY)).toBe(edited);
  });

  // The prefix "grp-" makes a room a group, and any other room is a board. Without a room the
  // offer belongs to the chat with its sender.
  test.each([
    ["grp-1", GROUP],
    ["b-1", { kind: "board", id: "b-1" }],
    [null, PEER],
  ])("a file offer in room %s opens its chat at the file", async (room, target) => {
    const file = incoming(2, { attachment: { kind: "file", name: "a", size: 1, fileId: "f" } });
    // Groups and boards share the "room:" prefix in their keys. The file is the second line, so
    // the scroll goes to index 1.
    const app = setUp({ selected: null, conversations: { [room ? `room:${room}` : PEER_KEY]: [incoming(1), file] } });
    const scrollToChatMsgIdx = vi.fn();
    const { openActionModal } = createActionModalRoutingFeature({ ...app, scrollToChatMsgIdx });
    openActionModal({ kind: "file_offer", fileId: "f", from: PEER_ID, room });
    expect(app.store.get().selected).toEqual(target);
    await vi.waitFor(() => expect(scrollToChatMsgIdx).toHaveBeenCalledWith(1));
  });
});

// The hit is message 6 at index 1. The older messages 3 and 4 are added before the first queued
// attempt runs, so all three attempts, from the microtask and the two timers, must find it at
// index 3.
test("a search hit is followed while the opening of its chat loads older messages", async () => {
  const app = setUp({ selected: null, conversations: { [PEER_KEY]: [incoming(5), incoming(6)] } });
  const scrollToChatMsgIdx = vi.fn();
  createOpenChatFromSearchFeature({ ...app, scrollToChatMsgIdx }).openChatFromSearch(PEER, "message", 1);
  app.store.set({ conversations: { [PEER_KEY]: [3, 4, 5, 6].map((id) => incoming(id)) } });
  await vi.waitFor(() => expect(scrollToChatMsgIdx).toHaveBeenCalledTimes(3));
  expect(scrollToChatMsgIdx.mock.calls.flat()).toEqual([3, 3, 3]);
});

describe("closing a dialog", () => {
  // The owners are mocks that leave the store alone, so any change in the returned state was made
  // by closeModal itself.
  function close(state: Partial<AppState>) {
    const store = signedInStore(state);
    const owners = { clearSendMenuDraft: vi.fn(), closeCallModal: vi.fn(), clearMembersAddLookups: vi.fn() };
    createCloseModalFeature({ store, ...owners, closeFileSendModalIfFileSend: () => false }).closeModal();
    return { state: store.get(), ...owners };
  }

  test("a call is left to the calls feature, and an update is remembered as dismissed", () => {
    const call = close({ modal: { kind: "call" } as ModalOf<"call"> });
    // The dialog is still there because closeModal hands a call over and returns without touching
    // the state.
    expect(call.state.modal?.kind).toBe("call");
    expect(call.closeCallModal).toHaveBeenCalled();
    const update = close({ modal: { kind: "update" }, updateLatest: "2" });
    expect(update.state).toMatchObject({ modal: null, updateDismissedLatest: "2" });
  });

  // The viewer opened at 1000. At 1419 it is 419 ms old, below the limit of 420, and the click is
  // swallowed; at 1420 the limit is reached and the click closes it.
  test("the backdrop spares a viewer that has only just opened, and never closes a form", () => {
    const viewer = { kind: "file_viewer", openedAtMs: 1000 } as ModalOf<"file_viewer">;
    expect(resolveOverlayClickAction(viewer, 1419)).toBe("consume");
    expect(resolveOverlayClickAction(viewer, 1420)).toBe("close_modal");
    expect(resolveOverlayClickAction({ kind: "auth" })).toBe("none");
  });
});
