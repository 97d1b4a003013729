import type { AppState } from "../../core/model/app-state";
import { isNewerBuild } from "../../core/platform/updates/build-id";
import { isControlledByWorker } from "../../core/platform/updates/service-worker-support";
import type { Store } from "../../core/store";
import { activatePwaUpdate, hasPwaUpdate } from "../installed-app/worker-bridge";
import { forceUpdateReload, restartInto } from "./restart";
import { decideRestart, type RestartFacts } from "./restart-decision";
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

/** Lets a waiting worker take over. */
async function admitNewWorker(): Promise<RestartFacts["newWorker"]> {
  if (await activatePwaUpdate()) return "took over";
  return hasPwaUpdate() ? "waiting" : "none";
}

/** Ends in a restart, in the news that there is no update, or with the update still available. */
export async function applyPwaUpdate(request: ApplyRequest, context: ApplyContext): Promise<void> {
  const { store, pendingBuildId, probes } = context;
  const { mode } = request;
  const manual = mode === "manual";
  const { authed } = store.get();
  const { id, source } = chooseTarget(store.get(), request, pendingBuildId);
  const log = (step: string, suffix = "") => appendPwaUpdateLog(`${mode}_${step}`, (id || "unknown") + suffix);

  store.set({ status: manual ? UPDATE_TEXTS.applyingManually : UPDATE_TEXTS.applyingAutomatically });
  const newWorker = await admitNewWorker();
  log("activate", newWorker === "took over" ? "#ok" : "#no");

  const { clientVersion, updateLatest } = store.get();
  const isControlled = isControlledByWorker();
  const decision = decideRestart({
    mode,
    // The worker may have taken seconds. In them, somebody may have signed in, or a call or a recording may have begun.
    // Background work does not count here: the status above has just scheduled some.
    isUserBusy: store.get().authed !== authed || wouldInterruptUser(store.get(), probes),
    runningId: clientVersion,
    targetId: id,
    newWorker,
    isWorkerInDoubt: isControlled && source === "latest",
  });
  if (decision === "force_latest") {
    appendPwaUpdateLog("manual_force_latest", updateLatest ?? "");
    return forceUpdateReload(store, "manual_latest_force", updateLatest);
  }
  log(decision);
  if (decision === "reload" || decision === "reload_active") {
    // Of a build that only the server has named, nobody knows whether the worker has it.
    const isWorkerBypassed = manual && decision === "reload_active" && source !== "pending";
    if (isWorkerBypassed) forceUpdateReload(store, `manual_${source}`, id);
    else restartInto(id);
  } else if (decision === "no_update") {
    const status = isControlled ? UPDATE_TEXTS.upToDate : UPDATE_TEXTS.noActiveWorker;
    store.set({ status, pwaUpdateAvailable: false });
  } else {
    store.set({ status: manual ? UPDATE_TEXTS.notApplied : UPDATE_TEXTS.postponed, pwaUpdateAvailable: true });
  }
}
