/*
 * Connects store changes and page events to saving. One installer schedules a history save when
 * the values it depends on change; the other advances a counter in the store while the page is
 * visible and flushes when it is hidden or left.
 */
import { isPageHidden } from "../../core/platform/tab-probes";
import { createChangeDetector } from "../../core/same-inputs";
import type { Store } from "../../core/store";

const PRESENCE_TICK_MS = 30_000;

interface AutosaveOptions {
  store: Store;
  isHistoryCacheLoadedFor: (userId: string) => boolean;
  scheduleSaveHistoryCache: () => void;
}

export function installHistoryCacheAutosave({ store, isHistoryCacheLoadedFor, ...savers }: AutosaveOptions): void {
  const changed = createChangeDetector();
  store.subscribe(() => {
    const { selfId, conversations, historyCursor, historyHasMore } = store.get();
    // Returning before the detector runs means that it compares only states of a loaded user.
    if (!selfId || !isHistoryCacheLoadedFor(selfId)) return;
    if (changed(selfId, conversations, historyCursor, historyHasMore)) savers.scheduleSaveHistoryCache();
  });
}

/** Keeps "last seen" texts fresh, and writes everything at the last moments that a page can count on. */
export function installPresenceTickAndFlush(store: Store, flush: () => void): void {
  function tick(): void {
    const { authed, presenceTick } = store.get();
    if (authed && !isPageHidden()) store.set({ presenceTick: presenceTick + 1 });
  }

  const ticker = setInterval(tick, PRESENCE_TICK_MS);
  // Coming back ticks at once, since ticks were skipped while the page was hidden.
  document.addEventListener("visibilitychange", () => (isPageHidden() ? flush() : tick()));
  window.addEventListener("beforeunload", flush);
  window.addEventListener("pagehide", () => {
    clearInterval(ticker);
    flush();
  });
}
