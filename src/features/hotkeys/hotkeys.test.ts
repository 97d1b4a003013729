/*
 * Sends one keydown through both hotkey features joined together and names what came of it.
 * `press` builds the actions, hands their `handleHotkey` to the key listener and dispatches a real
 * event on the window. The callbacks write to one shared array, so an outcome such as "profile,
 * profile_get" tells which of them ran and in what order.
 */
import { expect, onTestFinished, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { ModalOf } from "../../core/model/dialogs/modal-state";
import { dropSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { signedInStore } from "../../testing/app-store";
import { createHotkeyActionsFeature } from "./hotkey-actions";
import { createHotkeysFeature } from "./hotkeys";

/** What the press did: the callbacks it reached, "swallowed" if none, or "browser" if it was left alone. */
function press(key: KeyboardEventInit, state: Partial<AppState>, { handledAlready = false } = {}): string {
  const store = signedInStore(state);
  const done: string[] = [];
  // `push` returns the new length, so the comparison yields true; `toggleDebugHud` needs a boolean
  // answer.
  const record = (what: string) => () => done.push(what) > 0;
  const looksSignedIn = ({ authed }: AppState) => authed;
  const { handleHotkey } = createHotkeyActionsFeature({
    store,
    looksSignedIn,
    send: ({ type }) => record(type)(),
    setPage: (page) => done.push(page),
    // These two stay silent because function keys close the sidebar before their own action, which
    // would add the same word to each outcome.
    closeMobileSidebar() {},
    closeModal() {},
    logout: record("logout"),
    openSignIn: record("sign in"),
    openGroupCreateModal: record("new group"),
    openBoardCreateModal: record("new board"),
    toggleDebugHud: record("debug"),
  });
  const hotkeys = createHotkeysFeature({
    store,
    hotkeysRoot: document.body,
    looksSignedIn,
    onHotkey: handleHotkey,
    onFileViewerNavigate: (direction) => done.push(direction),
    onReload: record("reload"),
    onManualPwaUpdate: record("apply update"),
    onOpenChatSearch: record("find"),
    onCloseChatSearch: record("close search"),
    onCloseMobileSidebar: record("close sidebar"),
    onCloseModal: record("close dialog"),
    onCloseRightPanel: record("close panel"),
    onSetMainPage: record("main"),
    isMobileSidebarOpen: () => false,
    isFloatingSidebarOpen: () => false,
  });
  hotkeys.installEventListeners();
  // Without this, the listeners of earlier cases would stay on the window and react to later
  // presses.
  onTestFinished(hotkeys.dispose);
  // `preventDefault` has no effect on an event that is not cancelable, and a swallowed key would
  // then look like one left to the browser.
  const event = new KeyboardEvent("keydown", { ...key, cancelable: true });
  if (handledAlready) event.preventDefault();
  window.dispatchEvent(event);
  return done.join(", ") || (event.defaultPrevented ? "swallowed" : "browser");
}

/**
 * `authed` must be false too: for an authed user the sign-in dialog does not swallow function
 * keys.
 */
const signingIn = { authed: false, modal: { kind: "auth" } } as const;
const updating = { modal: { kind: "update" } } as const;
const viewing = { modal: { kind: "file_viewer" } as ModalOf<"file_viewer"> };

// The shortcut rows differ in `key` and `code`: Cyrillic "а" is not a Latin letter, so its place,
// KeyF, makes it a search, while "t" on that same place is a Latin letter other than F and stays
// with the browser.
test.each<[KeyboardEventInit, Partial<AppState>, string]>([
  [{ key: "F2" }, {}, "profile, profile_get"],
  [{ key: "F5" }, {}, "new group"],
  [{ key: "F5" }, viewing, "swallowed"],
  [{ key: "F1" }, signingIn, "swallowed"],
  [{ key: "F10" }, {}, "logout"],
  [{ key: "F10" }, { authed: false }, "sign in"],
  [{ key: "F10", shiftKey: true }, {}, "browser"],
  [{ key: "F", shiftKey: true }, signingIn, "browser"],
  [{ key: "f", ctrlKey: true }, { selected: null }, "browser"],
  [{ key: "а", code: "KeyF", ctrlKey: true }, {}, "close sidebar, find"],
  [{ key: "t", code: "KeyF", ctrlKey: true }, {}, "browser"],
  [{ key: "U", metaKey: true }, { pwaUpdateAvailable: true, updateLatest: "2" }, "apply update"],
  [{ key: "u", ctrlKey: true }, { updateLatest: "2" }, "reload"],
  [{ key: "u", ctrlKey: true }, { ...signingIn, updateLatest: "2" }, "swallowed"],
  [{ key: "Enter" }, updating, "reload"],
  [{ key: "x" }, updating, "close dialog"],
  [{ key: "Shift" }, updating, "browser"],
  [{ key: "ArrowLeft" }, viewing, "prev"],
  [{ key: "Escape" }, { ...viewing, chatSearchOpen: true }, "close dialog"],
  [{ key: "Escape" }, { chatSearchOpen: true, rightPanel: { kind: "dm", id: "1" } }, "close search"],
  [{ key: "Escape" }, { page: "help" }, "main"],
  [{ key: "Escape" }, { page: "help", authed: false }, "browser"],
  [{ key: "Escape" }, { modal: { kind: "call" } as ModalOf<"call">, authed: false }, "close dialog"],
  [{ key: "Escape" }, {}, "browser"],
  [{ key: "Escape", keyCode: 229 }, { modal: { kind: "rename" } as ModalOf<"rename"> }, "browser"],
])("%o with %o: %s", (key, state, outcome) => {
  expect(press(key, state)).toBe(outcome);
});

test("a user who only waits for the connection can log out", () => {
  // F10 for a user who does not look signed in asks for the session token: with one it logs out,
  // without one it opens the sign-in.
  setSessionToken("token-of-sixteen-characters");
  onTestFinished(dropSessionToken);
  expect(press({ key: "F10" }, { authed: false, conn: "disconnected" })).toBe("logout");
});

test("the Escape that closed a dialog does not also leave the page", () => {
  // "swallowed" comes from the flag set before dispatch; the point is that no callback, such as
  // "main", is recorded.
  expect(press({ key: "Escape" }, { page: "group" }, { handledAlready: true })).toBe("swallowed");
});
