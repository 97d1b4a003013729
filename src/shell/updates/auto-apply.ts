import { createDebouncer } from "../../core/async/debounce";
import { clamp } from "../../core/numbers";
import { isOffline } from "../../core/platform/network/offline";
import { isNewerBuild } from "../../core/platform/updates/build-id";
import { getStabilityHoldRemainingMs, readStabilityHold } from "../../core/platform/updates/stability-hold";
import type { Store } from "../../core/store";
import { MINUTE_MS } from "../../core/units";
import { activatePwaUpdate } from "../installed-app/worker-bridge";
import type { ApplyUpdate } from "./apply-update";
import { claimAutomaticReset, isAutoApplyGuardExhausted, recordAutoApplyTry } from "./auto-apply-guard";
import { findBuildAfterReload } from "./find-builds";
import { resetPwaInstallation } from "./restart";
import { appendPwaUpdateLog } from "./update-log";
import { UPDATE_TEXTS } from "./update-texts";
import { type ActivityProbes, isIdleForPwaUpdate } from "./user-idleness";

const POLL_MS = 800;
const RETRY_MS = 20_000;
const HOLD_MARGIN_MS = 1200;
const MIN_HOLD_DELAY_MS = 4000;
const MAX_HOLD_DELAY_MS = 60_000;
/** What a page first hears of so long after the sign-in has been released since. */
const LATER_RELEASE_MS = 10 * MINUTE_MS;

function delayAfterHold(remainingMs: number): number {
  return clamp(remainingMs + HOLD_MARGIN_MS, MIN_HOLD_DELAY_MS, MAX_HOLD_DELAY_MS);
}

/** Waits for an idle moment and restarts the page, but only into a build that is really there to be started. */
export function createAutoApply(store: Store, probes: ActivityProbes, applyUpdate: ApplyUpdate) {
  const timer = createDebouncer(() => void attempt(), POLL_MS);
  const isIdle = () => isIdleForPwaUpdate(store.get(), probes);
  let attempting = false;
  let isRestarting = false;
  /** The released build, once the worker has failed to follow it. */
  let missedId = "";
  let lastPostponement = "";

  function scheduleAutoApplyPwaUpdate(delayMs = POLL_MS): void {
    if (!attempting) timer.scheduleOnce(delayMs);
  }

  /** For a new worker: the last try can have come too early for it, and the next would be long in coming. */
  function tryAgainSoon(): void {
    // A restart that is slow must not be cut short.
    if (!isRestarting) timer.cancel();
    scheduleAutoApplyPwaUpdate(0);
  }

  function scheduleAfterHold(): void {
    const remainingMs = getStabilityHoldRemainingMs();
    if (remainingMs > 0 && store.get().pwaUpdateAvailable) scheduleAutoApplyPwaUpdate(delayAfterHold(remainingMs));
  }

  function waitForIdleness(): void {
    const remainingMs = getStabilityHoldRemainingMs();
    if (remainingMs > 0) appendPwaUpdateLog("auto_hold", `${readStabilityHold()?.kind ?? "unknown"}:${remainingMs}`);
    timer.schedule(remainingMs > 0 ? delayAfterHold(remainingMs) : POLL_MS);
  }

  /** The checks go on in silence: the status line is not to be taken over for as long as the wait lasts. */
  function postpone(event: string, buildId: string): void {
    if (lastPostponement === event + buildId) return;
    lastPostponement = event + buildId;
    appendPwaUpdateLog(event, buildId);
    store.set({ status: UPDATE_TEXTS.postponed });
  }

  /** The release that was there when the user signed in. Null until the page hears of one, empty if none is to be left. */
  let idAtSignIn: string | null = null;
  /** When the sign-in page last came or went. */
  let signInTurnedAt = Date.now();
  const isLongAgo = () => Date.now() - signInTurnedAt > LATER_RELEASE_MS;
  store.watch(
    ({ authed, authMode }) => [authed || authMode === "auto"],
    ({ pwaUpdateAvailable, updateLatest }) => {
      if (pwaUpdateAvailable) idAtSignIn = updateLatest;
      // What was released at the page's start says little by now: the device may have slept, or been without a network.
      else if (isLongAgo()) idAtSignIn = null;
      signInTurnedAt = Date.now();
    },
  );

  function noteReleaseAtStart(releasedId: string): void {
    if (releasedId) idAtSignIn ??= releasedId;
  }

  /** The server may have only the new build's files left. To miss a part is worse than to type the password again. */
  function onPartMissing(): void {
    // Offline, any part can fail to load.
    if (store.get().authed) idAtSignIn = "";
    scheduleAutoApplyPwaUpdate();
  }

  /** A restart would ask for the password again. The next start brings that release anyway, unless the worker is stuck. */
  function isLeftForNextStart(buildId: string | null): boolean {
    return store.get().authed && !missedId && buildId === idAtSignIn;
  }

  async function moveTo(workerId: string): Promise<void> {
    const { clientVersion, updateLatest } = store.get();
    const isDue = isNewerBuild(clientVersion, workerId) && !isLeftForNextStart(workerId);
    if (isDue && isAutoApplyGuardExhausted(workerId)) postpone("auto_backoff", workerId);
    else if (isDue) {
      recordAutoApplyTry(workerId);
      isRestarting = true;
      await applyUpdate({ mode: "auto", buildId: workerId });
    } else if (missedId && !isOffline() && claimAutomaticReset(missedId)) {
      await resetPwaInstallation(store, { workerId, releasedId: missedId });
    } else postpone("auto_wait", updateLatest ?? "unknown");
  }

  async function attempt(): Promise<void> {
    const { pwaUpdateAvailable, updateLatest } = store.get();
    if (!pwaUpdateAvailable) return;
    idAtSignIn ??= isLongAgo() ? "" : updateLatest;
    // The next start brings the build of the worker in charge, so one that the browser holds back is let in.
    if (isLeftForNextStart(updateLatest)) return void activatePwaUpdate();
    if (!isIdle()) return waitForIdleness();
    attempting = true;
    const workerId = await findBuildAfterReload();
    // The answer takes a while, and the user may be back by now.
    const stillDue = store.get().pwaUpdateAvailable && isIdle();
    if (stillDue) await moveTo(workerId);
    attempting = false;
    // Also after a reload has begun: a slow one must not be cut short by the next.
    timer.schedule(stillDue ? RETRY_MS : POLL_MS);
  }

  function resetWhenIdle(releasedId: string): void {
    missedId = releasedId;
    store.set({ pwaUpdateAvailable: true });
    scheduleAutoApplyPwaUpdate();
  }

  return {
    noteReleaseAtStart,
    onPartMissing,
    scheduleAutoApplyPwaUpdate,
    tryAgainSoon,
    scheduleAfterHold,
    resetWhenIdle,
    cancel: timer.cancel,
  };
}
