/*
 * Invites the user to install the app, with the browser's own offer where there is one and with
 * written directions on iOS. An offer is kept in `keptEvent` until the invitation can be shown,
 * and the install button then spends it. A refusal is stored with its time and silences both kinds
 * of toast for seven days. Whether to show anything is decided when the toast is due and not when
 * the offer arrives, because the app may have been installed or refused in between.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import type { PageName } from "../../core/model/app-state";
import { isIosDevice, isStandaloneDisplay } from "../../core/platform/device/device-traits";
import { deviceStorage } from "../../core/platform/storage";
import { asPositiveInteger } from "../../core/readers";
import type { Store } from "../../core/store";
import { DAY_MS } from "../../core/units";
import { createUnaskedNews } from "../unasked-news";
import { type InstallPromptEvent, onInstallPrompt } from "./install-prompt-event";

const REFUSED_AT_KEY = "pwa_install_dismissed_at_v1";
const COOLDOWN_MS = 7 * DAY_MS;
const INVITATION_MS = 12_000;
const IOS_HINT_DELAY_MS = 1800;
const IOS_HINT_MS = 14_000;

export interface PwaInstallPromptOptions {
  store: Store;
  showToast: ShowToast;
  setPage: (page: PageName) => void;
}

function storeRefusal(): void {
  deviceStorage.set(REFUSED_AT_KEY, String(Date.now()));
}

function forgetRefusal(): void {
  deviceStorage.remove(REFUSED_AT_KEY);
}

function shouldOfferInstall(): boolean {
  const refusedAt = asPositiveInteger(deviceStorage.get(REFUSED_AT_KEY));
  // No stored refusal counts as consent to be asked. A refusal exactly seven days old no longer
  // holds.
  return !isStandaloneDisplay() && (refusedAt === null || Date.now() - refusedAt >= COOLDOWN_MS);
}

async function askBrowserToInstall(event: InstallPromptEvent): Promise<void> {
  try {
    await event.prompt();
  } catch {
    // A prompt that cannot be shown counts as a refusal, so the user is not invited again for
    // seven days to something that fails.
    storeRefusal();
    return;
  }
  const choice = await event.userChoice.catch(() => null);
  // If the choice itself cannot be read, the stored time stays as it was. Any outcome other than
  // "dismissed" removes it.
  if (choice?.outcome === "dismissed") storeRefusal();
  else if (choice) forgetRefusal();
}

export function createPwaInstallPromptFeature({ store, showToast, setPage }: PwaInstallPromptOptions) {
  const tellWhenSeen = createUnaskedNews(store);
  // Holds the latest offer. Null means that there is none, or that it has been used or made
  // pointless by an installation.
  let keptEvent: InstallPromptEvent | null = null;
  let invited = false;

  function install(): void {
    if (keptEvent) void askBrowserToInstall(keptEvent);
    // A browser offer can be used for one prompt only, so it is let go at once.
    keptEvent = null;
  }

  function offerInstall(): void {
    // The app may have been installed while the offer was waiting.
    if (invited || !keptEvent || !shouldOfferInstall()) return;
    // Set only when the toast really appears. An offer held back by the cooldown leaves a later
    // one its chance.
    invited = true;
    showToast("Установить «Толвиру» как приложение?", {
      kind: "info",
      timeoutMs: INVITATION_MS,
      actions: [
        { id: "pwa-install", label: "Установить", primary: true, onClick: install },
        { id: "pwa-later", label: "Позже", onClick: storeRefusal },
      ],
    });
  }

  /** Safari on iOS has no install prompt; the user has to be shown the way. */
  function showIosHint(): void {
    // The hint stays away once a real invitation has been shown, but does not set `invited`
    // itself.
    if (invited || !shouldOfferInstall()) return;
    showToast("iOS: Поделиться → На экран Домой", {
      kind: "info",
      timeoutMs: IOS_HINT_MS,
      actions: [
        { id: "pwa-ios-help", label: "Инструкция", primary: true, onClick: () => setPage("help") },
        { id: "pwa-ios-later", label: "Позже", onClick: storeRefusal },
      ],
    });
  }

  function onInstalled(): void {
    // An invitation that still waits to be seen finds no offer any more and stays away.
    keptEvent = null;
    forgetRefusal();
    showToast("Приложение установлено", { kind: "success" });
  }

  function onOffer(event: InstallPromptEvent): void {
    keptEvent = event;
    tellWhenSeen(offerInstall);
  }

  /** `earlyEvent` is the browser's offer, when it came before this feature had loaded. */
  function installEventListeners(earlyEvent: InstallPromptEvent | null): void {
    onInstallPrompt(onOffer);
    window.addEventListener("appinstalled", onInstalled);
    // Takes the same path as an offer that arrives later, so it waits and is checked in the same
    // way.
    if (earlyEvent) onOffer(earlyEvent);
    if (isIosDevice()) setTimeout(() => tellWhenSeen(showIosHint), IOS_HINT_DELAY_MS);
  }

  return { installEventListeners };
}
