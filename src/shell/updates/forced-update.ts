/*
 * Carries out an update that the user insists on. It first makes sure that the server answers,
 * then has the browser renew the worker, and with the builds found either resets a stuck
 * installation or restarts the page. Runs that cannot go on end with a reason in the store's
 * status. One run goes at a time for each created function.
 */
import { resultWithin } from "../../core/async/time-limit";
import { NO_CONNECTION } from "../../core/guards";
import type { AppState } from "../../core/model/app-state";
import { isNewerBuild } from "../../core/platform/updates/build-id";
import { isServiceWorkerUsable, WORKER_NOT_REGISTERED } from "../../core/platform/updates/service-worker-support";
import type { Store } from "../../core/store";
import type { ApplyUpdate } from "./apply-update";
import { type OfferedBuilds, renewWorker } from "./find-builds";
import { forceUpdateReload, resetPwaInstallation } from "./restart";
import { appendPwaUpdateLog } from "./update-log";
import { UPDATE_TEXTS } from "./update-texts";

const ANSWER_TIMEOUT_MS = 10_000;

/**
 * No answer within ten seconds counts as down, and so does a 503; a 404 still counts as up.
 */
async function isServerUp(): Promise<boolean> {
  const answer = await resultWithin(fetch("./index.html", { cache: "no-store" }), ANSWER_TIMEOUT_MS);
  return answer !== null && answer.status < 500;
}

/**
 * Stuck means that an update is due but the worker is silent or behind the release: with the page
 * and worker on build A and B released, it is stuck until the worker reports B. Without a released
 * id there is no proof, so nothing is reset.
 */
export function isWorkerStuck({ clientVersion, updateLatest }: AppState, { workerId, releasedId }: OfferedBuilds) {
  const updateIsDue = isNewerBuild(clientVersion, updateLatest) || isNewerBuild(clientVersion, releasedId);
  return updateIsDue && releasedId !== "" && (!workerId || isNewerBuild(workerId, releasedId));
}

/** The user's last resort: it ends in a reload even when nothing newer is known. */
export function createForcedUpdate(store: Store, applyUpdate: ApplyUpdate) {
  let running = false;

  async function restartIntoNewest({ workerId, releasedId }: OfferedBuilds): Promise<void> {
    const { clientVersion, updateLatest } = store.get();
    const offered = workerId || releasedId;
    // The worker's build comes first, because that is what a reload starts; the announced one is
    // used only if the offered one is not newer.
    const newer = [offered, updateLatest].find((id) => isNewerBuild(clientVersion, id));
    await applyUpdate({ mode: "manual", buildId: newer ?? offered });
    // With a newer build the restart was up to `applyUpdate`; otherwise the reload has to be
    // forced here.
    if (newer) return;
    appendPwaUpdateLog("manual_force_reload", offered || updateLatest || "unknown");
    store.set({ status: UPDATE_TEXTS.forcedReload });
    forceUpdateReload(store, "manual_force");
  }

  async function run(): Promise<void> {
    store.set({ status: UPDATE_TEXTS.forcing });
    // The error page of a server that is down would take the place of the app.
    if (!(await isServerUp())) return store.set({ status: NO_CONNECTION });
    const builds = await renewWorker();
    if (!builds) store.set({ status: WORKER_NOT_REGISTERED });
    else if (isWorkerStuck(store.get(), builds)) await resetPwaInstallation(store, builds);
    else await restartIntoNewest(builds);
  }

  return async function forcePwaUpdate(): Promise<void> {
    if (running) return;
    if (!isServiceWorkerUsable()) return store.set({ status: UPDATE_TEXTS.unsupported });
    // Raised before the first wait, so a second call in the same moment returns at once. It is
    // lowered after a failure too, or no later attempt could run.
    running = true;
    await run().finally(() => {
      running = false;
    });
  };
}
