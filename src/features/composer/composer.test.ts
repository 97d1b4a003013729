/*
 * Checks the composer's parts together on a real textarea and a store: typing and draft commits,
 * message edits that end or are refused, the send and Escape keys, and the iOS field lock. `setUp`
 * joins the input and editing features over one store and field, so a test can type, change the
 * state and then read both sides. Fake timers let the tests step exactly to the commit interval
 * and to the hour for which a refused edit counts as live work.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { hasLiveWork } from "../../core/platform/updates/live-work";
import { HOUR_MS } from "../../core/units";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice } from "../../testing/fakes/fake-device";
import { outgoing, PEER_KEY } from "../../testing/messages";
import { createComposerInputStateFeature } from "./composer-input";
import { createComposerKeydownFeature } from "./composer-keys";
import { createEditingFeature } from "./editing";
import { createIosInputLock } from "./ios-input-lock";

beforeEach(() => void vi.useFakeTimers());

/**
 * The input feature is bound before the editing feature is made, as editing reads and writes the
 * text through it. Focus scheduling and the board preview are mocks, so no test here depends on
 * them.
 */
function setUp(state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  const input = document.createElement("textarea");
  const inputWrap = document.createElement("div");
  const shared = { store, input };
  const composerInputStateFeature = createComposerInputStateFeature({
    ...shared,
    inputWrap,
    markUserActivity: vi.fn(),
    scheduleBoardEditorPreview: vi.fn(),
  });
  composerInputStateFeature.bind();
  const editing = createEditingFeature({ ...shared, composerInputStateFeature, scheduleFocusComposer: vi.fn() });

  // Setting `value` from a script fires no event, so the input event is sent by hand.
  function type(text: string): void {
    input.value = text;
    input.dispatchEvent(new Event("input", { bubbles: true }));
  }

  // The editing feature listens on the document, so typed events reach it only from an attached
  // field. Replacing the children also removes the field of the test before.
  document.body.replaceChildren(input);
  return { store, input, inputWrap, type, ...composerInputStateFeature, ...editing };
}

describe("typing", () => {
  test("a burst of keys commits its first text at once and its last one after the interval", () => {
    const { store, type } = setUp();
    const commits: string[] = [];
    store.subscribe(() => commits.push(store.get().input));
    type("a");
    // However far the device's clock is set back meanwhile.
    vi.setSystemTime(0);
    // The first key found no earlier commit and was committed at once. These two share one
    // scheduled commit, which reads the field when it runs and so skips "ab".
    for (const text of ["ab", "abc"]) type(text);
    // The wait is 140 ms from the first commit, so nothing may come at 139 and the last text must
    // come at 140.
    vi.advanceTimersByTime(139);
    expect(commits).toEqual(["a"]);
    vi.advanceTimersByTime(1);
    expect(commits).toEqual(["a", "abc"]);
    expect(store.get().drafts).toEqual({ [PEER_KEY]: "abc" });
  });

  test("losing the focus to another page commits the draft at once", () => {
    const { store, input, type } = setUp();
    type("a");
    type("ab");
    // The page changes before the blur, so the commit has to find the chat's key while another
    // page covers it.
    store.set({ page: "profile" });
    input.dispatchEvent(new Event("blur"));
    expect(store.get().drafts).toEqual({ [PEER_KEY]: "ab" });
  });

  test("a sent text does not come back as a draft, and can be typed again", () => {
    const { store, inputWrap, type, setComposerText } = setUp();
    type("👍");
    // This second text is still waiting for its commit when the field is emptied. Were that commit
    // not cancelled, it could run after the send.
    type("👍!");
    setComposerText("");
    store.set({ input: "", drafts: {} });
    vi.advanceTimersByTime(500);
    expect(store.get().drafts).toEqual({});
    expect(inputWrap.classList.contains("composer-has-text")).toBe(false);
    // The same text was committed earlier. It counts as new only because `setComposerText` also
    // reset the last committed text to an empty one.
    type("👍");
    expect(store.get().input).toBe("👍");
  });

  test("the unsent draft outlives one edit, a second one begun over it, and their typing", () => {
    const { store, input, type, beginEditingMessage, resumeEditing, cancelEditing } = setUp();
    type("un");
    type("unsent");
    // "unsent" is still uncommitted here; starting the edit commits it first, which puts it in the
    // drafts.
    beginEditingMessage(PEER_KEY, 1, "first");
    // The field now holds "first", but an edit in the same chat hands on the `prevDraft` of the
    // one before, so "unsent" is kept.
    beginEditingMessage(PEER_KEY, 2, "second");
    type("second, changed");
    vi.advanceTimersByTime(500);
    expect(store.get()).toMatchObject({ input: "second, changed", drafts: { [PEER_KEY]: "unsent" } });
    expect(hasLiveWork()).toBe(true);
    cancelEditing();
    expect(hasLiveWork()).toBe(false);
    expect([input.value, store.get().input, store.get().editing]).toEqual(["unsent", "unsent", null]);
    // The edit ended last was that of message 2, so this refusal for message 1 is stored instead
    // of reopening the edit.
    resumeEditing(PEER_KEY, 1, "refused");
    // A refusal counts while its age is below `HOUR_MS`: one millisecond short it still does, and
    // at the full hour it doesn't.
    vi.advanceTimersByTime(HOUR_MS - 1);
    expect(hasLiveWork()).toBe(true);
    vi.advanceTimersByTime(1);
    expect(hasLiveWork(), "nobody has taken it up again").toBe(false);
  });

  // Each case is something that happens between saving an edit and its refusal, and that must keep
  // the refused text out of the composer.
  test.each<[string, (app: ReturnType<typeof setUp>) => void]>([
    ["is writing the next message", ({ type }) => type("Good morning")],
    [
      "has just sent one",
      ({ type, setComposerText }) => {
        type("ok");
        setComposerText("");
      },
    ],
    ["edits another one", ({ beginEditingMessage }) => beginEditingMessage(PEER_KEY, 2, "second")],
    ["is in another chat", ({ store }) => store.set({ selected: { kind: "dm", id: "other" } })],
    ["is on a page", ({ store }) => store.set({ page: "profile" })],
    [
      "comes back after an outage",
      ({ store }) => {
        store.set({ authed: false });
        store.set({ authed: true });
      },
    ],
  ])("a refused edit leaves the composer of somebody alone who %s, until that message is edited again", (_, goOn) => {
    const app = setUp({ conversations: { [PEER_KEY]: [outgoing(1, { text: "old" })] } });
    const { store, input, beginEditingMessage, resumeEditing } = app;
    const save = () => store.set({ editing: null });
    beginEditingMessage(PEER_KEY, 1, "old");
    save();
    goOn(app);
    // Read after the case has run, since the case itself may change the field.
    const { value } = input;
    resumeEditing(PEER_KEY, 1, "new");
    // The id is compared, not `null`, because one case has message 2 under edit at this point.
    expect([input.value, store.get().editing?.id === 1]).toEqual([value, false]);

    // The message still reads "old", as it did at the refusal, so the refused text replaces the
    // one passed in.
    beginEditingMessage(PEER_KEY, 1, "old");
    expect(input.value).toBe("new");
    save();
    resumeEditing(PEER_KEY, 1, "newer");
    // Another device has changed the message since.
    store.set({ conversations: { [PEER_KEY]: [outgoing(1, { text: "theirs" })] } });
    // Where the refusal was stored, its remembered "old" no longer matches "theirs", so "newer" is
    // dropped.
    beginEditingMessage(PEER_KEY, 1, "theirs");
    expect(input.value).toBe("theirs");
  });

  test("a refused edit finds an old message that is loaded again, and ends with its user's logout", () => {
    const { store, input, beginEditingMessage, resumeEditing } = setUp();
    const loaded = { conversations: { [PEER_KEY]: [outgoing(1, { text: "old" })] } };
    // The message isn't loaded, so the refusal is stored without its text at that time, and
    // loading it later doesn't count as a change.
    resumeEditing(PEER_KEY, 1, "new");
    store.set(loaded);
    beginEditingMessage(PEER_KEY, 1, "old");
    expect(input.value).toBe("new");

    // An edit is open now, so the refusal is stored; the missing `selfId` then clears it.
    resumeEditing(PEER_KEY, 1, "new");
    store.set({ selfId: null });
    beginEditingMessage(PEER_KEY, 1, "old");
    expect(input.value).toBe("old");
  });
});

describe("keys", () => {
  const editing = { key: PEER_KEY, id: 1, prevDraft: "" };
  const replyDraft = { key: PEER_KEY, preview: "x" };
  const post = { selected: { kind: "board", id: "b-1" }, boardComposerOpen: true } as const;

  // Each row gives a key, the state and the actions expected. Rows with several things to close
  // also fix the order for Escape: emoji, edit, reply, then the board editor.
  test.each<[KeyboardEventInit, Partial<AppState> & { emoji?: true }, string[]]>([
    [{ key: "Enter" }, {}, ["send"]],
    [{ key: "Enter", shiftKey: true }, {}, []],
    // An input method takes its suggestion with this one.
    [{ key: "Enter", keyCode: 229 }, {}, []],
    [{ key: "Enter" }, post, []],
    [{ key: "Enter", metaKey: true }, post, ["send"]],
    [{ key: "Escape" }, { emoji: true, editing }, ["close emoji"]],
    [{ key: "Escape" }, { editing, replyDraft }, ["cancel edit"]],
    [{ key: "Escape" }, { ...post, replyDraft }, ["drop reply"]],
    [{ key: "Escape" }, post, ["change state"]],
    [{ key: "Escape" }, {}, []],
  ])("%o with %o does %o", (key, { emoji, ...state }, expected) => {
    const { store, input } = setUp(state);
    const done: string[] = [];
    const record = (what: string) => () => done.push(what) > 0;
    // Closing the board editor is the one action that writes to the store itself, so it is seen
    // through a subscription.
    store.subscribe(record("change state"));
    createComposerKeydownFeature({
      store,
      input,
      isEmojiPopoverOpen: () => emoji === true,
      closeEmojiPopover: record("close emoji"),
      sendChat: record("send"),
      cancelEditing: record("cancel edit"),
      clearComposerHelper: record("drop reply"),
    }).bind();
    // `dispatchEvent` returns false once a cancelable event's default is prevented, so a key must
    // be consumed exactly when it did something.
    const untouched = input.dispatchEvent(new KeyboardEvent("keydown", { ...key, cancelable: true }));
    expect([done, untouched]).toEqual([expected, expected.length === 0]);
  });
});

test("on an iPhone the other fields are locked while the composer has the focus", () => {
  fakeDevice({ userAgent: "iPhone" });
  const input = document.createElement("textarea");
  const fields = [input, document.createElement("input"), document.createElement("select")];
  document.body.append(...fields);
  // Disabled before the lock, this field must stay disabled after the blur.
  fields[2]?.setAttribute("disabled", "");
  createIosInputLock({ input }).bind();
  input.focus();
  expect(fields.map((field) => field.disabled)).toEqual([false, true, true]);
  input.blur();
  expect(fields.map((field) => field.disabled)).toEqual([false, false, true]);
});
