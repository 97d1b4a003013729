/** Opens the chat of a clicked notification, and tells the worker whether notifications make a sound. */
import { sleep } from "../../core/async/sleep";
import { createListenerSet } from "../../core/dom/listener-set";
import type { PageName } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import { isIosStandalone } from "../../core/platform/device/device-traits";
import { postToWorker } from "../../core/platform/service-worker/controller";
import { takeKeptClick } from "../../core/platform/service-worker/kept-click";
import { asPushDeepLink, type PushDeepLink } from "../../core/platform/service-worker/payloads";
import { PUSH_LINK_PARAMS } from "../../core/platform/service-worker/protocol";
import { onPwaEvent } from "../../core/platform/service-worker/window-events";
import { isPageHidden } from "../../core/platform/tab-probes";
import { isServiceWorkerUsable } from "../../core/platform/updates/service-worker-support";
import { asRecord } from "../../core/readers";
import type { Store } from "../../core/store";

/** The app can come into view before the worker hears of the tap, so it looks again after each of these pauses. */
const LOOK_PAUSES_MS = [0, 300, 700, 1000];

export interface PwaNotifyOptions {
  store: Store;
  setPage: (page: PageName) => void;
  selectTarget: (target: ChatTarget) => void;
}

/** Takes the link out of the address, so that a reload does not open the chat again. */
function readPushDeepLink(): PushDeepLink | null {
  const url = new URL(location.href);
  const query = url.searchParams;
  const link = asPushDeepLink({ room: query.get(PUSH_LINK_PARAMS.room), from: query.get(PUSH_LINK_PARAMS.from) });
  if (!link) return null;
  for (const name of Object.values(PUSH_LINK_PARAMS)) query.delete(name);
  history.replaceState(history.state, "", url);
  return link;
}

function targetOf({ room, from }: PushDeepLink): ChatTarget {
  if (!room) return { kind: "dm", id: from };
  return { kind: room.startsWith("b-") ? "board" : "group", id: room };
}

export function createPwaNotifyFeature({ store, setPage, selectTarget }: PwaNotifyOptions) {
  const startLink = readPushDeepLink();
  /** Tells a click that comes again, as a message or as the kept one. */
  let lastClickAt: unknown;

  function openChatOf(click: unknown): void {
    const link = asPushDeepLink(click);
    const { clickedAt } = asRecord(click);
    if (!link || (clickedAt && clickedAt === lastClickAt)) return;
    lastClickAt = clickedAt;
    setPage("main");
    selectTarget(targetOf(link));
  }

  async function openKeptClick(): Promise<void> {
    if (!isIosStandalone()) return;
    for (const pause of LOOK_PAUSES_MS) {
      await sleep(pause);
      openChatOf(await takeKeptClick().catch(() => null));
    }
  }

  function postPrefs(worker: ServiceWorker | null): void {
    postToWorker(worker, { type: "PWA_NOTIFY_PREFS", prefs: { silent: !store.get().notifySoundEnabled } });
  }

  function syncNotifyPrefsToServiceWorker(): void {
    if (!isServiceWorkerUsable()) return;
    const { controller, ready } = navigator.serviceWorker;
    if (controller) postPrefs(controller);
    // With cookies blocked, Firefox offers workers and then refuses them.
    else ready.then(({ active }) => postPrefs(active)).catch(() => {});
  }

  function listen(signal: AbortSignal): void {
    const stop = onPwaEvent("tolvira:pwa-notification-click", (click) => {
      openChatOf(click);
      // Takes the kept one away, or the next start of the app would open the chat again.
      void openKeptClick();
    });
    signal.addEventListener("abort", stop);
    syncNotifyPrefsToServiceWorker();
    queueMicrotask(() => openChatOf(startLink));
    document.addEventListener("visibilitychange", () => isPageHidden() || openKeptClick(), { signal });
    void openKeptClick();
  }

  return { ...createListenerSet(listen), syncNotifyPrefsToServiceWorker };
}
