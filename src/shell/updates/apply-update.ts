import type { AppState } from "../../core/model/app-state";
import { isNewerBuild } from "../../core/platform/updates/build-id";
import { isControlledByWorker } from "../../core/platform/updates/service-worker-support";
import type { Store } from "../../core/store";
import { activatePwaUpdate, hasPwaUpdate } from "../installed-app/worker-bridge";
import { forceUpdateReload, restartInto } from "./restart";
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

/** Ends in a restart, in the news that there is no update, or with the update still available. */
export async function applyPwaUpdate(request: ApplyRequest, context: ApplyContext): Promise<void> {
  const { store, pendingBuildId, probes } = context;
  const { mode } = request;
  const manual = mode === "manual";
  const { authed } = store.get();
  const { id, source } = chooseTarget(store.get(), request, pendingBuildId);
  const log = (step: string, suffix = "") => appendPwaUpdateLog(`${mode}_${step}`, (id || "unknown") + suffix);

  store.set({ status: manual ? UPDATE_TEXTS.applyingManually : UPDATE_TEXTS.applyingAutomatically });
  const tookOver = await activatePwaUpdate();
  log("activate", tookOver ? "#ok" : "#no");

  const { clientVersion, updateLatest } = store.get();
  const isControlled = isControlledByWorker();
  // The worker may have taken seconds. In them, somebody may have signed in, or a call or a recording may have begun.
  // Background work does not count here: the status above has just scheduled some.
  const isUserBusy = store.get().authed !== authed || wouldInterruptUser(store.get(), probes);
  const isReady = tookOver || (!hasPwaUpdate() && isNewerBuild(clientVersion, id));
  if (isReady && (manual || !isUserBusy)) {
    log(tookOver ? "reload" : "reload_active");
    // Of a build that only the server has named, nobody knows whether the worker has it.
    if (manual && !tookOver && source !== "pending") forceUpdateReload(store, `manual_${source}`, id);
    else restartInto(id);
  } else if (!manual || hasPwaUpdate()) {
    log("wait");
    store.set({ status: manual ? UPDATE_TEXTS.notApplied : UPDATE_TEXTS.postponed, pwaUpdateAvailable: true });
  } else if (isControlled && source === "latest") {
    // The page seems to run the build that the server asks for, but it sees the server only through the worker.
    appendPwaUpdateLog("manual_force_latest", updateLatest ?? "");
    forceUpdateReload(store, "manual_latest_force", updateLatest);
  } else {
    log("no_update");
    const status = isControlled ? UPDATE_TEXTS.upToDate : UPDATE_TEXTS.noActiveWorker;
    store.set({ status, pwaUpdateAvailable: false });
  }
}
