/** Hears of new builds, from the worker and from the server, and moves the page to them. */
import { createSpacing } from "../../core/async/spacing";
import { createListenerSet } from "../../core/dom/listener-set";
import type { Send } from "../../core/model/frames/gateway-message";
import { getClientMeta } from "../../core/platform/identity/client-meta";
import { onPwaEvent } from "../../core/platform/service-worker/window-events";
import { isNewerBuild, setActiveBuildId } from "../../core/platform/updates/build-id";
import { LAZY_IMPORT_ERROR } from "../../core/platform/updates/lazy-import-recovery";
import {
  isControlledByWorker,
  isServiceWorkerUsable,
  WORKER_NOT_REGISTERED,
} from "../../core/platform/updates/service-worker-support";
import { STABILITY_HOLD_EVENT } from "../../core/platform/updates/stability-hold";
import { asRecord, asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { MINUTE_MS } from "../../core/units";
import { hasPwaUpdate } from "../installed-app/worker-bridge";
import { type ApplyUpdate, applyPwaUpdate } from "./apply-update";
import { createAutoApply } from "./auto-apply";
import { clearAutoApplyGuard } from "./auto-apply-guard";
import { probeBuilds, renewWorker, waitRegistrationReady } from "./find-builds";
import { createForcedUpdate, isWorkerStuck } from "./forced-update";
import { forceUpdateReload } from "./restart";
import { appendPwaUpdateLog } from "./update-log";
import { UPDATE_TEXTS } from "./update-texts";
import type { ActivityProbes } from "./user-idleness";

const BOOTSTRAP_APPLY_DELAY_MS = 1200;
const CLIENT_INFO_GAP_MS = 60_000;
/** Browsers give up a worker that takes longer. On a slow network, one that still installs is not stuck. */
const MAX_INSTALLATION_MS = 5 * MINUTE_MS;

export interface PwaUpdateOptions extends ActivityProbes {
  store: Store;
  send: Send;
}

/**
 * The three sources work on the same store flags: page events about the worker, builds named by
 * events, and one look at the builds on start. The handlers below share pendingBuildId and the
 * scheduler in autoApply, so what one of them announces, another may apply or withdraw.
 */
export function createPwaUpdateFeature({ store, send, ...probes }: PwaUpdateOptions) {
  // Empty until a build is announced, and replaced by the next announcement. Withdrawing an update
  // lowers the flag in the store but leaves this id as it is.
  let pendingBuildId = "";
  // Kept outside listen, so that listening again on the same feature does not repeat the start-up
  // check.
  let reconciled = false;
  const clientInfos = createSpacing(CLIENT_INFO_GAP_MS);

  // The context object is built anew on each call, so it carries the build that is pending then,
  // not the one known at creation.
  const applyPwaUpdateNow: ApplyUpdate = (request) => applyPwaUpdate(request, { store, pendingBuildId, probes });
  const autoApply = createAutoApply(store, probes, applyPwaUpdateNow);
  const { scheduleAutoApplyPwaUpdate } = autoApply;
  const isNewer = (buildId: string) => isNewerBuild(store.get().clientVersion, buildId);

  // Without a status argument, a text already on display stays and only an empty one gives way to
  // the announcement. The default is worked out on each call.
  function announcePwaBuild(buildId: string, status = store.get().status || UPDATE_TEXTS.announced): void {
    pendingBuildId = buildId;
    store.set({ updateLatest: buildId, pwaUpdateAvailable: true, status });
  }

  // The connection and sign-in are tested before the spacing is asked, so a build confirmed while
  // offline does not count there as reported. The id is recorded locally even when nothing can be
  // sent.
  function confirmRunningBuild(buildId: string): void {
    const { clientVersion, conn, authed } = store.get();
    // A bare version says less than the full id that is known; in its place, this very build would count as new.
    if (isNewerBuild(buildId, clientVersion)) return;
    clearAutoApplyGuard(buildId);
    setActiveBuildId(buildId);
    if (clientVersion !== buildId) store.set({ clientVersion: buildId });
    // The server may answer by naming this very build, which leads here again.
    if (conn !== "connected" || !authed || !clientInfos.pass(buildId)) return;
    send({ type: "client_info", client: "web", version: buildId, ...getClientMeta() });
  }

  function withdrawUpdate(): void {
    if (store.get().pwaUpdateAvailable) store.set({ pwaUpdateAvailable: false });
  }

  function onBuild(buildId: string): void {
    if (!buildId) return;
    // Decided before confirmRunningBuild can change clientVersion, which isNewer reads afresh from
    // the store.
    const newer = isNewer(buildId);
    appendPwaUpdateLog("build", newer ? buildId : `${buildId} ok`);
    if (newer) {
      announcePwaBuild(buildId);
      autoApply.tryAgainSoon();
      return;
    }
    confirmRunningBuild(buildId);
    // That the named build is already running is not enough to take the offer back: it stays while
    // hasPwaUpdate still reports one, or when no worker controls the page.
    if (isControlledByWorker() && !hasPwaUpdate()) withdrawUpdate();
  }

  function onWorkerError(error: string): void {
    // Matched as a prefix, so details may follow it. Such an error leaves pwaPushStatus alone,
    // since it concerns a part of the app rather than push.
    if (error.startsWith(LAZY_IMPORT_ERROR)) {
      store.set({ status: UPDATE_TEXTS.partMissing });
      return;
    }
    const status = `Service Worker: ${error}`;
    if (error) store.set({ status, pwaPushStatus: status });
  }

  function onPartLoaded(): void {
    // Clears only the text that onWorkerError set for a missing part. A status written since then
    // survives.
    if (store.get().status === UPDATE_TEXTS.partMissing) store.set({ status: "" });
  }

  // This event brings no build id, so updateLatest and pendingBuildId keep what an earlier
  // announcement gave them.
  function onWorkerWaiting(): void {
    appendPwaUpdateLog("sw_update");
    store.set({ pwaUpdateAvailable: true, status: UPDATE_TEXTS.received });
    scheduleAutoApplyPwaUpdate();
  }

  /** Nobody asked for this update, so whatever restarts the page is left to an idle moment. */
  async function catchUpWithServer(): Promise<void> {
    // Without builds the status tells that no worker is registered, and the second test then falls
    // through to the ordinary schedule.
    const builds = await renewWorker(MAX_INSTALLATION_MS);
    if (!builds) store.set({ status: WORKER_NOT_REGISTERED });
    if (builds && isWorkerStuck(store.get(), builds)) autoApply.resetWhenIdle(builds.releasedId);
    else scheduleAutoApplyPwaUpdate();
  }

  async function reconcileBuildOnBootstrap(): Promise<void> {
    if (reconciled || !isServiceWorkerUsable()) return;
    // Set before the first await, so a second call during the probe returns at once. An unusable
    // worker returns earlier and leaves the flag down, so a later call can still do the check.
    reconciled = true;
    const { workerId, releasedId } = await probeBuilds(await waitRegistrationReady());
    // Noted before any return below, so autoApply hears of the release even when it is empty or
    // not newer.
    autoApply.noteReleaseAtStart(releasedId);
    // The server's release wins, and the worker's build stands in when that is unknown. With
    // release "b8" and worker "b7", "b8" is offered, the log says "b7->b8" and the worker is
    // renewed. With no release, "b7" is offered, equals workerId and is only scheduled.
    const offered = releasedId || workerId;
    if (!offered) return;
    if (!isNewer(offered)) {
      confirmRunningBuild(offered);
      withdrawUpdate();
      return;
    }
    announcePwaBuild(offered, UPDATE_TEXTS.received);
    if (workerId === offered) {
      appendPwaUpdateLog("bootstrap_reconcile_pending", offered);
      scheduleAutoApplyPwaUpdate(BOOTSTRAP_APPLY_DELAY_MS);
      return;
    }
    appendPwaUpdateLog("bootstrap_reconcile_stale", `${workerId || "none"}->${offered}`);
    await catchUpWithServer();
  }

  function listen(signal: AbortSignal): void {
    const stops = [
      onPwaEvent("tolvira:pwa-build", (detail) => onBuild(asText(asRecord(detail).buildId))),
      onPwaEvent("tolvira:pwa-sw-error", (detail) => onWorkerError(asText(asRecord(detail).error))),
      onPwaEvent("tolvira:pwa-part-loaded", onPartLoaded),
      onPwaEvent("tolvira:pwa-update", onWorkerWaiting),
    ];
    // These listeners take no signal of their own, so each one's stop function is tied to the
    // abort by hand.
    for (const stop of stops) signal.addEventListener("abort", stop);
    window.addEventListener(STABILITY_HOLD_EVENT, autoApply.scheduleAfterHold, { signal });
    // The bundler's own event, for each module that fails to load.
    window.addEventListener("vite:preloadError", autoApply.onPartMissing, { signal });
    // Started last and not awaited: the listeners are in place before the probe begins, and listen
    // itself stays synchronous.
    void reconcileBuildOnBootstrap();
  }

  return {
    ...createListenerSet(listen, autoApply.cancel),
    applyPwaUpdateNow,
    // Passes no build id, so the recorded active build stays as it was. Offline it only sets a
    // status.
    forceUpdateReload: (reason: string) => forceUpdateReload(store, reason),
    forcePwaUpdate: createForcedUpdate(store, applyPwaUpdateNow),
    scheduleAutoApplyPwaUpdate,
  };
}
