/*
 * Puts the files page together from its cards and keeps it current from two sources. The app state
 * arrives through update and redraws the lists when their inputs change; caches and preferences
 * are read from storage by a delayed refresh that gathers bursts of updates. Both sides meet in
 * the last state shown, from which the cards learn who is signed in, so update must store it
 * before anything is refreshed. Mere progress goes a third way and is written into the rows
 * already there.
 */
import { isProgressOnlyTransferChange, patchTransferProgress } from "../../chat/media/transfer-progress";
import { createDebouncer } from "../../core/async/debounce";
import { routeButtonClicks } from "../../core/dom/action-clicks";
import { buildBlock, buildElement } from "../../core/dom/build-element";
import { focusElement } from "../../core/dom/focus";
import { setText } from "../../core/dom/reconcile";
import { buildPage } from "../../core/layout/page-frame";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import { type AutoDownloadPrefs, fileTransferCounts } from "../../core/model/files";
import { createChangeDetector } from "../../core/same-inputs";
import { createAutoDownloadCard } from "./auto-download-card";
import { createFileCacheCard, createHistoryCacheCard } from "./cache-cards";
import { createCachedFilesCard } from "./cached-files-card";
import type { OfferAnswers } from "./file-rows";
import { createSendCard } from "./send-card";
import { createOffersCard, createTransfersCard } from "./transfer-cards";

const STORAGE_REFRESH_MS = 120;

interface FilesPageOptions extends OfferAnswers {
  onFileSend: (file: File | null, target: ChatTarget | null) => void;
  onClearCompleted: () => void;
  onAutoDownloadPrefsSave: (prefs: AutoDownloadPrefs) => void;
  onOpenUser: (userId: string) => void;
}

function createMetric(label: string, detail: string) {
  const value = buildBlock("files-metric-value", "0");
  const texts = [value, buildBlock("files-metric-label", label), buildBlock("files-metric-detail", detail)];
  return { element: buildBlock("card files-metric", ...texts), show: (count: number) => setText(value, String(count)) };
}

export function createFilesPage(options: FilesPageOptions): PageHandle {
  let shown: AppState | null = null;
  // Null before the first update and whenever the state isn't authed, even if it still carries a
  // selfId.
  const getUserId = () => (shown?.authed ? shown.selfId : null);

  const incoming = createMetric("Входящие", "ожидают решения");
  const active = createMetric("Активные", "идёт передача");
  const cached = createMetric("В кэше", "доступны локально");
  const sendCard = createSendCard(options.onFileSend);
  const offers = createOffersCard(options);
  const transfers = createTransfersCard(options.onClearCompleted);
  const cachedFiles = createCachedFilesCard();
  // The file cache card gets a function that walks this very array, so it mustn't be called while
  // the cards are being built.
  const settings = [
    createFileCacheCard(getUserId, refreshFromStorage),
    createHistoryCacheCard(getUserId),
    createAutoDownloadCard(getUserId, options.onAutoDownloadPrefsSave),
  ];
  const metrics = [incoming, active, cached].map(({ element }) => element);
  const root = buildPage({ classes: "page-files", title: "Файлы", hint: "F7 — файлы | Esc — назад" }, [
    buildElement("section", { class: "files-overview", "aria-label": "Сводка файлов" }, metrics),
    ...[sendCard, offers, transfers, ...settings, cachedFiles].map(({ element }) => element),
  ]);
  // One route at the root serves the peer links of rows drawn later, too.
  routeButtonClicks(root, { "open-peer-profile": ({ dataset }) => options.onOpenUser(dataset.peerId ?? "") });

  const storageRefresh = createDebouncer(refreshFromStorage, STORAGE_REFRESH_MS);
  // Two detectors, since each compares with the inputs of its own last call.
  const userChanged = createChangeDetector();
  const listsChanged = createChangeDetector();

  /** The caches and the preferences are not in the state, and cost too much to be read on every render. */
  function refreshFromStorage(): void {
    for (const card of settings) card.refresh();
    // The metric takes its number from draw, so files that a transfer already accounts for are
    // counted although the card doesn't list them.
    cached.show(cachedFiles.draw(getUserId(), shown?.fileTransfers ?? []));
  }

  function drawLists(state: AppState): void {
    incoming.show(state.fileOffersIn.length);
    active.show(fileTransferCounts(state.fileTransfers).active);
    offers.draw(state);
    transfers.draw(state);
  }

  function updateFilesPage(state: AppState): void {
    const { fileTransfers, fileOffersIn, profiles, groups, boards, selfId } = state;
    // Taken before shown is overwritten; afterwards both lists would be the same one and no change
    // would be found.
    const before = shown?.fileTransfers ?? [];
    shown = state;
    sendCard.update(state);
    const moved = before !== fileTransfers;
    const isProgress = moved && isProgressOnlyTransferChange(before, fileTransfers);
    // The detector stands first in the condition so that it runs on each update. Behind the other
    // test it could be skipped, and would then report an old change later and cause a needless
    // redraw.
    if (listsChanged(fileOffersIn, profiles, groups, boards, selfId) || (moved && !isProgress)) drawLists(state);
    // Runs after a possible redraw. When progress alone moves, say from 10 to 55, this is the only
    // step that touches the rows, so they keep their elements.
    if (moved) patchTransferProgress(root, fileTransfers);

    // A change of user can't wait for the delay, during which the page would go on showing the
    // previous account's files and settings.
    if (userChanged(getUserId())) storageRefresh.runNow();
    else if (!isProgress) storageRefresh.scheduleOnce();
  }

  return { root, update: updateFilesPage, focus: () => focusElement(sendCard.input) };
}
