import { tabStorage } from "../storage";

/** The boot watchdog reads and clears both flags at the next start. */
export const UPDATING_KEY = "tolvira_updating";
export const FORCE_RECOVER_KEY = "tolvira_force_recover";

/** What the user was doing, for the start that follows. */
export const RESTART_STATE_KEY = "tolvira_restart_state_v1";

let saveForRestart = () => {};

/** Names what has to be written to the device before the client restarts itself. */
export function setReloadFlush(flush: () => void): void {
  saveForRestart = flush;
}

export function flushBeforeReload(): void {
  saveForRestart();
}

/** Whether the page is going because the client restarts itself. */
export const isRestarting = () => tabStorage.get(UPDATING_KEY) === "1";

interface ReloadOptions {
  /** Has the boot watchdog remove the worker and its caches at the next start. Never ask for it offline. */
  forceRecover?: boolean;
  /** Restarts at this address, which must differ from the present one in more than its fragment. */
  url?: string;
}

/** The one way in which the client restarts itself. False when the browser refused. */
export function reloadPage({ forceRecover, url }: ReloadOptions = {}): boolean {
  flushBeforeReload();
  tabStorage.set(UPDATING_KEY, "1");
  if (forceRecover) tabStorage.set(FORCE_RECOVER_KEY, "1");
  try {
    // Replacing an address with itself would not do: with a fragment in it, the browser only scrolls.
    if (url) location.replace(url);
    else location.reload();
    return true;
  } catch {
    return false;
  }
}
