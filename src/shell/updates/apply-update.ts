import type { AppState } from "../../core/model/app-state";
import { isNewerBuild, setActiveBuildId } from "../../core/platform/updates/build-id";
import { reloadPage } from "../../core/platform/updates/reload";
import { isControlledByWorker } from "../../core/platform/updates/service-worker-support";
import type { Store } from "../../core/store";
import { activatePwaUpdate, hasPwaUpdate } from "../installed-app/worker-bridge";
import { forceUpdateReload } from "./recovery";
import { appendPwaUpdateLog } from "./update-log";
import { UPDATE_TEXTS } from "./update-texts";
import { type ActivityProbes, wouldInterruptUser } from "./user-idleness";

export interface ApplyRequest {
  mode: "manual" | "auto";
  buildId?: string;
}

export type ApplyUpdate = (request: ApplyRequest) => Promise<void>;

interface ApplyContext {
  store: Store;
  /** The last build that this page found to be newer. */
  pendingBuildId: string;
  probes: ActivityProbes;
}

interface Target {
  id: string;
  source: "opts" | "pending" | "latest" | "client";
}

function chooseTarget(state: AppState, { mode, buildId }: ApplyRequest, pendingBuildId: string): Target {
  const { clientVersion, updateLatest } = state;
  const id = buildId || pendingBuildId;
  const onlyLatestIsNewer = isNewerBuild(clientVersion, updateLatest) && !isNewerBuild(clientVersion, id);
  if (updateLatest && onlyLatestIsNewer && (mode === "manual" || !buildId))
    return { id: updateLatest, source: "latest" };
  if (id) return { id, source: buildId ? "opts" : "pending" };
  return { id, source: updateLatest ? "latest" : "client" };
}

function reloadInto(buildId: string): void {
  setActiveBuildId(buildId);
  reloadPage();
}

function recoverInto(store: Store, buildId: string, reason: string): void {
  if (navigator.onLine) setActiveBuildId(buildId);
  forceUpdateReload(store, reason);
}

/** The user asked, but nothing newer is known and no worker waits. */
function answerWithoutUpdate(store: Store, { id, source }: Target): void {
  const { updateLatest } = store.get();
  const controlled = isControlledByWorker();
  if (controlled && source === "latest" && updateLatest) {
    appendPwaUpdateLog("manual_force_latest", updateLatest);
    recoverInto(store, updateLatest, "manual_latest_force");
    return;
  }
  store.set({ status: controlled ? UPDATE_TEXTS.upToDate : UPDATE_TEXTS.noActiveWorker, pwaUpdateAvailable: false });
  appendPwaUpdateLog("manual_no_update", id || "unknown");
}

/** Ends in a reload, in the news that there is no update, or with the update still available. */
export async function applyPwaUpdate(request: ApplyRequest, context: ApplyContext): Promise<void> {
  const { store, pendingBuildId, probes } = context;
  const manual = request.mode === "manual";
  const target = chooseTarget(store.get(), request, pendingBuildId);
  const log = (step: string, suffix = "") =>
    appendPwaUpdateLog(`${request.mode}_${step}`, (target.id || "unknown") + suffix);

  function keepWaiting(): void {
    store.set({ status: manual ? UPDATE_TEXTS.notApplied : UPDATE_TEXTS.postponed, pwaUpdateAvailable: true });
    log("wait");
  }

  store.set({ status: manual ? UPDATE_TEXTS.applyingManually : UPDATE_TEXTS.applyingAutomatically });
  const activated = await activatePwaUpdate();
  log("activate", activated ? "#ok" : "#no");
  // The worker may have taken seconds, and a call or a recording may have begun in them.
  // Background work does not count here: the status above has just scheduled some.
  if (!manual && wouldInterruptUser(store.get(), probes)) return keepWaiting();

  const waiting = hasPwaUpdate();
  if (activated) {
    log("reload");
    reloadInto(target.id);
  } else if (!waiting && isNewerBuild(store.get().clientVersion, target.id)) {
    log("reload_active");
    if (manual && target.source !== "pending") recoverInto(store, target.id, `manual_${target.source}`);
    else reloadInto(target.id);
  } else if (!waiting && manual) {
    answerWithoutUpdate(store, target);
  } else {
    keepWaiting();
  }
}
