/**
 * The ways in which an update restarts the page. Two of them discard the worker's copy of the app. Offline that is the
 * only copy, so both refuse.
 */
import { NO_CONNECTION } from "../../core/guards";
import { isOffline } from "../../core/platform/network/offline";
import { clearActiveBuildId, setActiveBuildId } from "../../core/platform/updates/build-id";
import { reloadPage } from "../../core/platform/updates/reload";
import { removeWorkerInstallation } from "../../core/platform/updates/service-worker-support";
import type { Store } from "../../core/store";
import type { OfferedBuilds } from "./find-builds";
import { appendPwaUpdateLog } from "./update-log";
import { UPDATE_TEXTS } from "./update-texts";

function requireNetwork(store: Store): boolean {
  if (isOffline()) store.set({ status: NO_CONNECTION });
  return !isOffline();
}

export function restartInto(buildId: string): void {
  setActiveBuildId(buildId);
  reloadPage();
}

/** Has the boot watchdog remove the worker first, so that the server's release is started. */
export function forceUpdateReload(store: Store, reason: string, buildId?: string | null): void {
  if (!requireNetwork(store)) return;
  if (buildId) setActiveBuildId(buildId);
  appendPwaUpdateLog("force_reload", reason);
  reloadPage({ forceRecover: true });
}

/** The way out for a worker that stays behind the released build. The user's data and files are not touched. */
export async function resetPwaInstallation(store: Store, { workerId, releasedId }: OfferedBuilds): Promise<void> {
  if (!requireNetwork(store)) return;
  store.set({ status: UPDATE_TEXTS.resetting });
  appendPwaUpdateLog("manual_pwa_reset", `stuck:${workerId || "none"}->${releasedId}`);
  await removeWorkerInstallation();
  clearActiveBuildId();
  const url = new URL(location.href);
  url.searchParams.set("__pwa_reset", String(Date.now()));
  if (!reloadPage({ forceRecover: true, url: url.href })) forceUpdateReload(store, "manual_pwa_reset");
}
