/*
 * Decides what a key press on the window means and runs it, or leaves the key to the browser.
 * `handleKeydown` asks `keyAction` for a function; null means hands off, while any function, even
 * an empty one, also cancels the browser's default. The checks in `keyAction` go from open dialogs
 * to shortcuts, Escape and function keys, and the first match wins. Clicks on the strip's buttons
 * skip these checks and go straight to `onHotkey`. Nothing is heard until `installEventListeners`
 * is called, and `dispose` undoes it.
 */
import { isInputMethodKey } from "../../core/dom/composition";
import { closestToTarget } from "../../core/dom/event-target";
import type { AppState } from "../../core/model/app-state";
import { hasSelectedTarget } from "../../core/model/state/selected-chat";
import { isCoarsePointerUi } from "../../core/platform/device/device-traits";
import type { Store } from "../../core/store";
import { resolveEscapeAction } from "../navigation/back-rules";

const FUNCTION_KEY = /^F([1-9]|1[0-2])$/;
/**
 * Pressing Ctrl on the way to Ctrl+U arrives as a key press of its own and must not close the
 * update dialog.
 */
const MODIFIER_KEYS = new Set(["Shift", "Control", "Alt", "Meta"]);
const VIEWER_KEYS: Partial<Record<string, "prev" | "next">> = { ArrowLeft: "prev", ArrowRight: "next" };

interface HotkeysOptions {
  store: Store;
  hotkeysRoot: HTMLElement;
  looksSignedIn: (state: AppState) => boolean;
  onHotkey: (key: string) => void;
  onReload: () => void;
  onManualPwaUpdate: () => void;
  onFileViewerNavigate: (direction: "prev" | "next") => void;
  onOpenChatSearch: () => void;
  onCloseChatSearch: () => void;
  onCloseMobileSidebar: () => void;
  onCloseModal: () => void;
  onCloseRightPanel: () => void;
  onSetMainPage: () => void;
  isMobileSidebarOpen: () => boolean;
  isFloatingSidebarOpen: () => boolean;
}

/** What a key press does here; null leaves the key to the browser. */
type KeyAction = (() => void) | null;

/**
 * Differs from null in that the browser's default is still cancelled: F5 behind the sign-in dialog
 * does not reload the page.
 */
function swallowKey(): void {}

/** Ctrl or Cmd with a letter. Under a layout without Latin letters, the place of the key decides. */
function isShortcut({ ctrlKey, metaKey, key, code }: KeyboardEvent, letter: "F" | "U"): boolean {
  if (!ctrlKey && !metaKey) return false;
  // Case does not matter, so "U" typed with Caps Lock matches as well. `code` is consulted just
  // for keys that are not a single Latin letter.
  return /^[a-z]$/i.test(key) ? key.toUpperCase() === letter : code === `Key${letter}`;
}

export function createHotkeysFeature({ store, hotkeysRoot, ...on }: HotkeysOptions) {
  // Keyed by the answers of `resolveEscapeAction`. The null entries leave Escape to the browser.
  const escapeActions = {
    close_modal: on.onCloseModal,
    close_chat_search: on.onCloseChatSearch,
    close_sidebar: on.onCloseMobileSidebar,
    close_right_panel: on.onCloseRightPanel,
    set_page_main: on.onSetMainPage,
    stay: null,
    none: null,
  };

  function lookForUpdate(): void {
    const state = store.get();
    const { pwaUpdateAvailable, updateLatest } = state;
    // The key has been claimed by now, so a signed-out press does nothing visible but is still
    // kept from the browser.
    if (!on.looksSignedIn(state)) return;
    // A waiting PWA update goes first, even when `updateLatest` is set too.
    if (pwaUpdateAvailable) on.onManualPwaUpdate();
    else if (updateLatest) on.onReload();
    else store.set({ status: "Обновлений веб-клиента нет" });
  }

  function openChatSearch(): void {
    // In a narrow window, the list of chats may lie over the chat.
    on.onCloseMobileSidebar();
    on.onOpenChatSearch();
  }

  function updateDialogAction(event: KeyboardEvent): KeyAction {
    if (event.key === "Enter" || isShortcut(event, "U")) return on.onReload;
    return MODIFIER_KEYS.has(event.key) ? null : on.onCloseModal;
  }

  function escapeAction(event: KeyboardEvent): KeyAction {
    // One press closes one thing, and a dialog or a field may have used this one.
    if (event.defaultPrevented) return null;
    const state = store.get();
    const action = resolveEscapeAction(state, {
      looksSignedIn: on.looksSignedIn(state),
      mobileSidebarOpen: on.isMobileSidebarOpen(),
      floatingSidebarOpen: on.isFloatingSidebarOpen(),
    });
    return escapeActions[action];
  }

  function keyAction(event: KeyboardEvent): KeyAction {
    const state = store.get();
    const dialog = state.modal?.kind;
    const isFunctionKey = FUNCTION_KEY.test(event.key);
    const direction = VIEWER_KEYS[event.key];

    // Stands ahead of the general function key rule, which would pass the key on to `onHotkey`.
    if (dialog === "auth" && !state.authed && isFunctionKey) return swallowKey;
    // Returns for whatever key was pressed, so in this dialog Escape closes it through
    // `updateDialogAction` and never reaches `escapeAction`.
    if (dialog === "update") return updateDialogAction(event);
    // Keys other than the two arrows fall through, which is how Escape still gets to close the
    // viewer.
    if (dialog === "file_viewer" && direction) return () => on.onFileViewerNavigate(direction);
    if (isShortcut(event, "U")) return lookForUpdate;
    // Without a mouse, the search has no field to type into.
    if (isShortcut(event, "F")) return hasSelectedTarget(state) && !isCoarsePointerUi() ? openChatSearch : null;
    if (event.key === "Escape") return escapeAction(event);
    // Shift+F10 is the keyboard's right click.
    if (event.key === "F10" && event.shiftKey) return null;
    return isFunctionKey ? () => on.onHotkey(event.key) : null;
  }

  function handleKeydown(event: KeyboardEvent): void {
    const action = isInputMethodKey(event) ? null : keyAction(event);
    if (!action) return;
    // Comes before the action, so the browser's default stays cancelled even if the action throws.
    event.preventDefault();
    action();
  }

  function handleStripClick(event: MouseEvent): void {
    const key = closestToTarget(event, "button[data-key]")?.dataset.key;
    if (key) on.onHotkey(key);
  }

  function installEventListeners(): void {
    window.addEventListener("keydown", handleKeydown);
    hotkeysRoot.addEventListener("click", handleStripClick);
  }

  function dispose(): void {
    // Removal works by identity, so both methods must name the same function objects.
    window.removeEventListener("keydown", handleKeydown);
    hotkeysRoot.removeEventListener("click", handleStripClick);
  }

  return { installEventListeners, dispose };
}
