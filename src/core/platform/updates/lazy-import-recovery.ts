import { type LazyModule, lazyModule } from "../../async/lazy-module";
import { errorSummaryText } from "../../format/error-text";
import { isOffline } from "../network/offline";
import { dispatchPwaEvent } from "../service-worker/window-events";
import { tabStorage } from "../storage";
import { hasLiveWork } from "./live-work";
import { reloadPage } from "./reload";
import { isStabilityHoldActive } from "./stability-hold";

/** What the report of a module that failed to load begins with. */
export const LAZY_IMPORT_ERROR = "lazy_import:";

const RECOVERED_KEY = "tolvira_lazy_import_recover_v1";
/** Each browser words a failed module fetch in its own way. */
const CHUNK_LOAD_SIGNS = /chunkloaderror|dynamically imported module|importing a module script failed/i;

let isServerInReach = () => true;

/** Tells whether the connection stands. A broken network fails module fetches too, and often while the browser is online. */
export function setServerProbe(probe: () => boolean): void {
  isServerInReach = probe;
}

function isChunkLoadError(error: unknown): boolean {
  return CHUNK_LOAD_SIGNS.test(errorSummaryText(error));
}

/**
 * A module that cannot be fetched usually means that a new build has replaced this one on the server.
 * Reloads at most once in the life of a tab, and answers whether it did.
 */
export function recoverFromLazyImportError(error: unknown, tag = "lazy_import"): boolean {
  if (!isChunkLoadError(error)) return false;
  dispatchPwaEvent("tolvira:pwa-sw-error", { error: `${LAZY_IMPORT_ERROR}${tag}:${errorSummaryText(error)}` });

  // Without a network, recovery would throw away the running app, and its session, with nothing to replace it.
  if (isOffline() || !isServerInReach() || isStabilityHoldActive() || hasLiveWork()) return false;
  return claimTheOneReload() && reloadPage({ forceRecover: true });
}

/**
 * A lazy module whose failed fetch starts that recovery. `tag` names the module in the report, which is withdrawn when
 * a later attempt succeeds.
 */
export function recoverableModule<Value>(tag: string, fetchValue: () => Promise<Value>): LazyModule<Value> {
  let failed = false;

  async function fetchAndWithdraw(): Promise<Value> {
    const value = await fetchValue();
    if (failed) dispatchPwaEvent("tolvira:pwa-part-loaded");
    return value;
  }

  return lazyModule(fetchAndWithdraw, {
    onError(error) {
      failed = true;
      recoverFromLazyImportError(error, tag);
    },
  });
}

/** A tab that cannot remember having reloaded would do so for ever, so it may not reload at all. */
function claimTheOneReload(): boolean {
  return tabStorage.get(RECOVERED_KEY) !== "1" && tabStorage.set(RECOVERED_KEY, "1");
}
