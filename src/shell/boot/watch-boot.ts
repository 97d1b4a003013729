import { tabStorage } from "../../core/platform/storage";
import { FORCE_RECOVER_KEY, RESTART_STATE_KEY, UPDATING_KEY } from "../../core/platform/updates/reload";
import { isControlledByWorker, removeWorkerInstallation } from "../../core/platform/updates/service-worker-support";
import { MINUTE_MS } from "../../core/units";
import { bumpLoopState, clearLoopState, isReloadLoop } from "./reload-guard";

const RECOVERED_KEY = "tolvira_boot_recover_v1";
const SOFT_RELOADED_KEY = "tolvira_boot_soft_reload_v1";
/** Counted anew from every file that arrives. */
const BOOT_TIMEOUT_MS = 7000;
/** After this long a file that has not come is taken for lost. Some browsers don't tell of a failed one. */
const SLOWEST_FILE_MS = 2 * MINUTE_MS;

/** Only the app's own scripts have such addresses. Content networks and extensions add others, which an ad blocker refuses. */
const OWN_SCRIPT = 'script[src^="./"]';

const STATUS = {
  updating: "Обновление…",
  restarting: "Перезапуск…",
  recovering: "Восстановление обновления…",
  failed: "Не удалось запустить приложение. Обновите страницу или перезапустите приложение.",
  looping: "Слишком много перезапусков. Обновите страницу или переустановите приложение.",
};

function setStatus(text: string): void {
  const line = document.getElementById("boot-status");
  if (line) line.textContent = text;
}

function hasFlag(key: string): boolean {
  return tabStorage.get(key) === "1";
}

/** Takes a once-per-tab step. A step that cannot be recorded is refused, or it would repeat without end. */
function claimOnce(key: string): boolean {
  return !hasFlag(key) && tabStorage.set(key, "1");
}

function clearBootFlags(): void {
  for (const key of [UPDATING_KEY, FORCE_RECOVER_KEY, RECOVERED_KEY, SOFT_RELOADED_KEY]) tabStorage.remove(key);
  clearLoopState();
}

/** The app may start beside a recovery and use up the snapshot, which the start after the recovery needs. */
function handOnRestartState(): void {
  const snapshot = tabStorage.get(RESTART_STATE_KEY);
  if (snapshot) window.addEventListener("pagehide", () => tabStorage.set(RESTART_STATE_KEY, snapshot), { once: true });
}

/** When the app's last file came. One that is still on its way over a slow network counts as coming now. */
function lastArrivalMs(): number {
  // What a worker hands out is on the device: behind one, a file that has not come is stuck.
  const ifMissing = isControlledByWorker() ? 0 : Math.min(performance.now(), SLOWEST_FILE_MS);
  const files = document.querySelectorAll<HTMLLinkElement>("link[rel=modulepreload]");
  const arrivals = Array.from(files, ({ href }) => {
    const [load] = performance.getEntriesByName(href);
    return load ? load.startTime + load.duration : ifMissing;
  });
  return Math.max(0, ...arrivals);
}

function tryReload(): boolean {
  try {
    location.reload();
    return true;
  } catch {
    return false;
  }
}

/**
 * Watches one start of the app. A start that hangs after an update is reloaded once; one that still
 * fails loses the worker and its caches, once per tab; after that the splash says that it failed.
 */
export function watchBoot(): void {
  const forced = hasFlag(FORCE_RECOVER_KEY);
  // After an update the frame alone proves nothing: the app has to report that it runs.
  const needsBootEvent = forced || hasFlag(UPDATING_KEY);
  let booted = false;
  let reloadBlocked = false;

  function hasBooted(): boolean {
    return needsBootEvent ? booted : document.querySelector(".app") !== null;
  }

  function allowReload(): boolean {
    if (isReloadLoop()) {
      reloadBlocked = true;
      clearBootFlags();
    }
    if (reloadBlocked) setStatus(STATUS.looping);
    else bumpLoopState();
    return !reloadBlocked;
  }

  async function recover(): Promise<void> {
    if (hasBooted() || reloadBlocked) return;
    // Offline, the worker's cache is the only copy of the app there is.
    if (!navigator.onLine || !claimOnce(RECOVERED_KEY)) return setStatus(STATUS.failed);
    setStatus(STATUS.recovering);
    handOnRestartState();
    await removeWorkerInstallation();
    if (allowReload() && !tryReload()) location.assign(location.href);
  }

  function onTimeout(): void {
    if (hasBooted()) return;
    const patienceMs = lastArrivalMs() + BOOT_TIMEOUT_MS - performance.now();
    if (patienceMs > 0) return void setTimeout(onTimeout, patienceMs);
    // A plain reload cures the black screen that the installed iOS app can show after an update.
    if (needsBootEvent && claimOnce(SOFT_RELOADED_KEY)) {
      if (!allowReload()) return;
      setStatus(STATUS.restarting);
      if (tryReload()) return;
    }
    void recover();
  }

  function onBooted(): void {
    booted = true;
    clearBootFlags();
  }

  function onError({ target }: Event): void {
    if (target instanceof Element && target.matches(OWN_SCRIPT)) void recover();
  }

  function watchFrame(root: Element): void {
    const observer = new MutationObserver(() => {
      if (!hasBooted()) return;
      observer.disconnect();
      clearBootFlags();
    });
    observer.observe(root, { childList: true, subtree: true });
  }

  if (needsBootEvent) setStatus(forced ? STATUS.restarting : STATUS.updating);
  window.addEventListener("tolvira:booted", onBooted, { once: true });

  if (forced) {
    tabStorage.remove(FORCE_RECOVER_KEY);
    if (navigator.onLine) return void recover();
  }

  const root = document.getElementById("app");
  if (root) watchFrame(root);
  window.addEventListener("error", onError, true);
  setTimeout(onTimeout, BOOT_TIMEOUT_MS);
}
