import type { AppState } from "../../../core/model/app-state";
import { isSessionOver } from "../../../core/model/state/account/online";
import { isPageHidden } from "../../../core/platform/tab-probes";
import type { Store } from "../../../core/store";

/** After so many vain attempts to reach the server, which take minutes, the files of a hidden page wait for its user. */
const MAX_HIDDEN_ATTEMPTS = 10;

interface HiddenSendingOptions {
  store: Store;
  isSending: () => boolean;
  keepWhileHidden: (isNeeded: boolean) => void;
}

/**
 * Keeps a hidden page connected while it sends files. Who puts the phone away right after sending would otherwise leave an
 * empty card in the chat until the next look at it.
 */
export function createHiddenSending({ store, isSending, keepWhileHidden }: HiddenSendingOptions) {
  let vainAttempts = 0;

  function keepConnection(): void {
    keepWhileHidden(isSending() && !isSessionOver(store.get()) && vainAttempts < MAX_HIDDEN_ATTEMPTS);
  }

  function follow(before: AppState, now: AppState): void {
    // The server may have ended the session.
    if (now.authMode !== before.authMode) keepConnection();
    const isVain = now.conn === "disconnected" && before.conn !== "disconnected" && !before.authed;
    if (now.authed || !isPageHidden()) vainAttempts = 0;
    else if (isVain && ++vainAttempts === MAX_HIDDEN_ATTEMPTS) keepConnection();
  }

  return { keepConnection, follow };
}
