/** The desktop shell finds, downloads and installs its own updates; the page tells the user and takes the orders. */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { closestToTarget } from "../../core/dom/event-target";
import { bridgeOffers, callBridge, demandOfBridge } from "../../core/platform/shells/bridge-access";
import { getDesktopUpdatesBridge } from "../../core/platform/shells/desktop-bridge";
import { asRecord, asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { createUnaskedNews } from "../unasked-news";
import {
  type DesktopUpdateState,
  desktopUpdateStatusText,
  desktopUpdateToastKind,
  normalizeDesktopUpdateStatus,
  UPDATER_MISSING,
} from "./desktop-status";

const TOAST_MS = 5200;
const TOAST_WITH_ACTION_MS = 12_000;

interface DesktopUpdatesOptions {
  store: Store;
  showToast: ShowToast;
  flushBeforeInstall: () => void;
}

/**
 * A missing updater and a rejected call both come back as a status of the usual shape, so `show`
 * is the one way out for good and bad answers. The error's message is preferred, then the error
 * read as text; if both are empty, the status text falls back to "ошибка".
 */
async function askShell(operation: "getStatus" | "check" | "download" | "install"): Promise<unknown> {
  const bridge = getDesktopUpdatesBridge();
  if (!bridgeOffers(bridge, operation)) return { state: "disabled", reason: UPDATER_MISSING };
  return demandOfBridge(bridge, operation).catch((error: unknown) => ({
    state: "failed",
    error: asText(asRecord(error).message) || asText(error),
  }));
}

export function createDesktopUpdatesController({ store, showToast, flushBeforeInstall }: DesktopUpdatesOptions) {
  const tellWhenSeen = createUnaskedNews(store);
  // Keeps the shell's unsubscribe function under `end`, so that `stop` can reach it through
  // `callBridge`.
  let subscription = {};

  const check = () => askShell("check").then(show);
  const download = () => askShell("download").then(show);

  function install(): Promise<void> {
    // Comes before the shell is asked, since an install may close the page before later code runs.
    // The flush is not awaited, so it has to do its work synchronously.
    flushBeforeInstall();
    return askShell("install").then(show);
  }

  /** An action's id is also the `data-action` of the page buttons that do the same. */
  const checkAction = { id: "desktop-update-check", label: "Проверить", onClick: check };
  // Gives both the toast's button and the meaning of the page buttons that `onClick` looks up. A
  // state left out here has a toast without a button, and a shorter one.
  const actionByState: Partial<Record<DesktopUpdateState, typeof checkAction & { primary?: true }>> = {
    available: { id: "desktop-update-download", label: "Скачать", primary: true, onClick: download },
    ready: { id: "desktop-update-install", label: "Перезапустить", primary: true, onClick: install },
    failed: checkAction,
    not_available: checkAction,
    disabled: checkAction,
  };

  function show(answer: unknown): void {
    const status = normalizeDesktopUpdateStatus(answer);
    const text = desktopUpdateStatusText(status);
    // Progress can be reported many times in one download, so it goes to the status line instead
    // of raising a toast each time.
    if (status.state === "downloading") {
      store.set({ status: text });
      return;
    }
    const action = actionByState[status.state];
    const timeoutMs = action ? TOAST_WITH_ACTION_MS : TOAST_MS;
    showToast(text, { kind: desktopUpdateToastKind(status.state), timeoutMs, actions: action ? [action] : [] });
  }

  /** At start nobody has asked, so a shell with nothing to offer stays silent. */
  function showIfNews(answer: unknown): void {
    const { state } = normalizeDesktopUpdateStatus(answer);
    if (state !== "idle" && state !== "disabled") show(answer);
  }

  function onClick(event: Event): void {
    const pressed = closestToTarget(event, "button[data-action]")?.dataset.action;
    // `checkAction` is listed under three states, but it is one object, so the first match is as
    // good as the others. A click that matches nothing passes on untouched.
    const action = Object.values(actionByState).find(({ id }) => id === pressed);
    if (!action) return;
    event.preventDefault();
    void action.onClick();
  }

  function start(): void {
    const bridge = getDesktopUpdatesBridge();
    if (!bridge) return;
    // Subscribes before asking for the status, so that a change during the question is not missed.
    // What the shell reports by itself is shown in any state; only the answer to the question goes
    // through `showIfNews`. Call `stop` before starting again, as the new subscription replaces
    // the old one here.
    subscription = { end: callBridge(bridge, "onStatus", (answer: unknown) => tellWhenSeen(() => show(answer))) };
    void askShell("getStatus").then((answer) => tellWhenSeen(() => showIfNews(answer)));
  }

  function stop(): void {
    callBridge(subscription, "end");
    // Emptied so that a second `stop` does not end the same subscription again.
    subscription = {};
  }

  // In the capture phase the click is seen here before a handler on the button can stop it.
  const bind = () => document.addEventListener("click", onClick, { capture: true });

  return { bind, start, stop, check, download, install };
}
