import type { AppState, PageName } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { getSessionToken } from "../../core/platform/identity/session-token";
import type { Store } from "../../core/store";

interface HotkeyActionsOptions {
  store: Store;
  send: Send;
  looksSignedIn: (state: AppState) => boolean;
  closeMobileSidebar: () => void;
  closeModal: () => void;
  setPage: (page: PageName) => void;
  logout: () => void;
  openSignIn: () => void;
  openGroupCreateModal: () => void;
  openBoardCreateModal: () => void;
  /** Answers whether the panel is on now. */
  toggleDebugHud: () => boolean;
}

type KeyActions = Partial<Record<string, () => void>>;

/** What the function keys do, pressed on the keyboard or on the header's strip. */
export function createHotkeyActionsFeature({ store, send, setPage, ...app }: HotkeyActionsOptions) {
  function openHelp(): void {
    app.closeModal();
    setPage("help");
  }

  function openProfile(): void {
    setPage("profile");
    send({ type: "profile_get" });
  }

  // Without a connection the user is signed out, but would be back with it.
  const signedOutKeys: KeyActions = { F1: openHelp, F10: () => (getSessionToken() ? app.logout() : app.openSignIn()) };
  const signedInKeys: KeyActions = {
    F1: openHelp,
    F2: openProfile,
    F3: () => setPage("search"),
    F5: app.openGroupCreateModal,
    F6: app.openBoardCreateModal,
    F7: () => setPage("files"),
    F10: app.logout,
    F12: () => store.set({ status: app.toggleDebugHud() ? "Debug HUD: включён" : "Debug HUD: выключен" }),
  };

  function handleHotkey(key: string): void {
    const state = store.get();
    const { modal } = state;
    if (modal && modal.kind !== "auth") return;
    app.closeMobileSidebar();
    (app.looksSignedIn(state) ? signedInKeys : signedOutKeys)[key]?.();
  }

  return { handleHotkey };
}
