import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { openDialogs } from "../../core/model/state/dialogs";
import { saveRememberedUserId } from "../../core/platform/identity/remembered-user";
import { dropSessionToken, getSessionToken } from "../../core/platform/identity/session-token";
import { releaseObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";
import { clearServiceWorkerOutbox } from "../../persistence/outbox/worker-copy";
import { withUserLoggedOut } from "./signed-out-state";

type Steps = Record<string, () => void>;

interface LogoutOptions {
  store: Store;
  send: Send;
  announceLogout: (userId: string) => void;
  /** If the server could not be told of the logout, it would go on sending the user's notifications to this browser. */
  endPushSubscription: () => void;
  // What the other features must do, each group in the order of its keys.
  /** Write what still waits for a debounce, while the state is whole. */
  saves: Steps;
  /** Stop work and forget private memory, before the state is emptied. */
  resets: Steps;
  /** Steps that must wait until the state is empty: as long as it names the user, other features would undo them. */
  lateResets: Steps;
}

export function createLogoutFeature(options: LogoutOptions) {
  const { store, send, announceLogout, endPushSubscription, saves, resets, lateResets } = options;

  function forgetUser(): void {
    const { selfId } = store.get();
    if (selfId) {
      saveRememberedUserId(selfId);
      void clearServiceWorkerOutbox(selfId);
    }
    run(resets);
    dropSessionToken();
    for (const url of objectUrlsOf(store.get())) releaseObjectUrl(url);
    store.set(withUserLoggedOut);
    run(lateResets);
  }

  function logout(): void {
    run(saves);
    const { conn, authed, selfId } = store.get();
    const session = getSessionToken();
    if (conn === "connected" && authed) send({ type: "logout", ...(session && { session }) });
    forgetUser();
    // A sign-in that is given up has no subscription, but another tab's user may.
    if (selfId || session) endPushSubscription();
    // Comes last: with it, the socket goes.
    announceLogout(selfId ?? "");
  }

  /** A logout in this tab alone, of which neither the server nor the other tabs are told. */
  function resetAccount(): void {
    run(saves);
    forgetUser();
  }

  function onLogoutElsewhere(userId: string): void {
    if (userId === store.get().selfId) resetAccount();
  }

  return { logout, resetAccount, onLogoutElsewhere };
}

export type LogoutFeature = ReturnType<typeof createLogoutFeature>;

function run(steps: Steps): void {
  for (const step of Object.values(steps)) step();
}

function objectUrlsOf(state: AppState) {
  const { fileTransfers, fileThumbs } = state;
  const previews = openDialogs(state).flatMap((dialog) => (dialog.kind === "file_send" ? dialog.previewUrls : []));
  const owners = [...fileTransfers, ...Object.values(fileThumbs)];
  return [...owners.map((owner) => owner.url), ...previews];
}
