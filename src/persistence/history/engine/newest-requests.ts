import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { AppState } from "../../../core/model/app-state";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { clamp } from "../../../core/numbers";
import { isPageHidden } from "../../../core/platform/tab-probes";
import type { HistoryCacheMeta } from "../../message-cache/cache-meta";
import { readCachedHistoryTail } from "../../message-cache/history-cache";
import { minMessageId } from "../../messages/message-ids";
import { getHistorySync } from "../history-sync";
import { confirmedNow, isConfirmed, withCachedTail } from "../merge-page";
import type { CatchUp } from "./catch-up";
import type { EngineCore } from "./engine-core";
import { MAX_DELTA_ROWS, PAGE_ROWS } from "./history-limits";

const CACHE_MISS_HOLD_MS = 25_000;

export interface HistoryRequestOptions {
  /** Asks even if the same was asked a moment ago, against the repeat budgets. */
  force?: boolean;
  deltaLimit?: number;
  /** Also asks for one older page, ahead of the reader. */
  prefetchBefore?: boolean;
}

function holdsServerData(state: AppState, key: string): boolean {
  const { previewOnly, cursor } = getHistorySync(state, key);
  return !previewOnly && (cursor ?? minMessageId(state.conversations[key] ?? [])) !== null;
}

/** Brings the newest end of a chat up to date: from the cache first, then by the newest page or a delta. */
export function createNewestRequests(core: EngineCore, catchUp: CatchUp, scrollWhenLoaded: (key: string) => void) {
  const { store, deviceCaps, limits, marks, missed, budgets, patch, logRequest } = core;
  const cacheMissedAt = new Map<string, number>();

  function mayAsk(key: string, mode: string, budgetMs: number, force = false): boolean {
    return force || missed.isUnasked(key) || budgets.pass(key, mode, budgetMs);
  }

  function request(key: string, options: HistoryRequestOptions = {}): void {
    const state = store.get();
    if (!state.authed) return;
    if (!holdsServerData(state, key)) {
      load(state, key, options);
      return;
    }
    if (!options.force && !state.historyLoaded[key]) {
      const cursor = state.historyCursor[key] ?? minMessageId(state.conversations[key] ?? []);
      patch(key, { ...confirmedNow(), cursor });
    }
    requestDelta(key, options);
  }

  function load(state: AppState, key: string, options: HistoryRequestOptions): void {
    const record = getHistorySync(state, key);
    const isKnownEmpty = isConfirmed(record) && record.source === "server";
    const isStale = record.loaded && !isKnownEmpty;
    if (isStale) {
      const detail = { hasCursor: record.cursor !== null, cachedLen: state.conversations[key]?.length ?? 0 };
      pushDebugEvent("history.request.stale_loaded", { key, ...detail, force: Boolean(options.force) });
    }

    const missedRecently = Date.now() - (cacheMissedAt.get(key) ?? 0) < CACHE_MISS_HOLD_MS;
    // The cached messages are on screen already. Reading them again would scroll the reader back to the bottom.
    const showsCachedTail = record.previewOnly && record.contiguousTo !== null;
    const isUnderWay = marks.cacheRead.has(key) || marks.page.has(key);
    const skipsCache = isKnownEmpty || missedRecently || showsCachedTail || isUnderWay;
    if (state.selfId && !skipsCache) void readCacheFirst(state.selfId, key, options);
    else requestNewestPage(key, options);
    // Only now, when the chat is marked as loading. A chat that is neither loaded nor loading is asked for again by the
    // next draw, which this very write sets off.
    if (isStale) patch(key, { loaded: false });
  }

  async function readCacheFirst(userId: string, key: string, options: HistoryRequestOptions): Promise<void> {
    marks.cacheRead.add(key);
    scrollWhenLoaded(key);
    patch(key, { loading: true });
    const page = await readCachedHistoryTail(userId, key, { limit: limits.cacheTailRows });
    // The user may have logged out during the read. That removes the mark; and if the same user has signed in again, a
    // new read will show the chat.
    if (store.get().selfId !== userId || !marks.cacheRead.has(key)) return;

    // If the server's page has come during the read, the cached copy is out of date and must not cover it.
    const isAnswered = isConfirmed(getHistorySync(store.get(), key));
    if (!isAnswered && page.rows.length === 0) {
      cacheMissedAt.set(key, Date.now());
      request(key, options);
    } else if (!isAnswered) {
      const cursor = minMessageId(page.rows) ?? 0;
      const runEnd = page.meta?.max_id ?? 0;
      const span = { cursor, contiguousTo: cursor <= runEnd ? runEnd : null };
      const progress = { loaded: true, loading: marks.page.has(key), lastServerAt: null };
      store.set((state) => withCachedTail(state, key, page, { ...span, ...progress }));
      confirmCachedTail(key, page.meta, options);
    }
    marks.cacheRead.delete(key);
    core.endLoading(key);
  }

  function confirmCachedTail(key: string, meta: HistoryCacheMeta | null, options: HistoryRequestOptions): void {
    if (selectedConversationKey(store.get()) !== key) return;
    const { deltaBudgetMs } = limits;
    const isUnchecked = meta !== null && Date.now() - (meta.delta_checked_at ?? 0) > deltaBudgetMs;
    const isDue =
      mayAsk(key, "selected_tail_after_cache", deltaBudgetMs, options.force) ||
      (isUnchecked && mayAsk(key, "selected_delta_after_cache", deltaBudgetMs));
    if (isDue) request(key, options);
  }

  function requestNewestPage(key: string, { force = false, prefetchBefore = false }: HistoryRequestOptions): void {
    if (marks.page.has(key) || !mayAsk(key, "tail", limits.newestBudgetMs, force)) return;
    const cachedLen = store.get().conversations[key]?.length ?? 0;
    logRequest(key, "tail", { force, prefetchBefore, hasServer: false, cachedLen });
    if (cachedLen === 0) scrollWhenLoaded(key);
    missed.onAsked(key);
    marks.page.add(key);
    core.timeouts.arm(key, "before");
    patch(key, { loading: true });
    core.sendRequest(key, { before_id: 0, limit: PAGE_ROWS });
  }

  /**
   * Asks for what follows the chat's unbroken run of messages. The newest line on screen would be the wrong place to
   * start from: it may have come live after a lost connection, with missed messages before it.
   */
  function requestDelta(key: string, options: HistoryRequestOptions): void {
    const { force = false, prefetchBefore = false, deltaLimit = PAGE_ROWS } = options;
    if (marks.delta.has(key) || !mayAsk(key, "delta", limits.deltaBudgetMs, force)) return;
    const state = store.get();
    const hasServerLines = minMessageId(state.conversations[key] ?? []) !== null;
    const since = hasServerLines ? getHistorySync(state, key).contiguousTo : null;
    const limit = clamp(deltaLimit, 1, MAX_DELTA_ROWS);
    logRequest(key, since ? "delta" : "tail_reset", { since, limit, force, prefetchBefore });
    missed.onAsked(key);
    catchUp.sendDelta(key, since, limit);
    if (since && prefetchBefore) prefetchOlderPage(state, key, force);
  }

  function prefetchOlderPage(state: AppState, key: string, force: boolean): void {
    if (!deviceCaps.prefetchAllowed || isPageHidden()) return;
    const limit = deviceCaps.historyPrefetchLimit;
    if (!force && !core.bypass.mayPageOlder(state, key, "prefetch")) {
      pushDebugEvent("history.blocked", { key, mode: "prefetch", reason: "hasMore=false", limit });
      return;
    }
    const { cursor, loading } = getHistorySync(state, key);
    if (!cursor || loading || marks.prefetch.has(key) || marks.page.has(key)) return;
    if (!budgets.pass(key, "prefetch", limits.backgroundBudgetMs)) return;
    marks.prefetch.start(key);
    logRequest(key, "prefetch", { before: cursor, limit });
    core.sendRequest(key, { before_id: cursor, limit });
  }

  /**
   * Asks the server at once. Answers true when its newest messages have been applied, false when they did not come.
   * The page that follows the message `afterId` is asked for too; since the server answers in order, it comes first.
   */
  function requestNow(key: string, afterId?: number): Promise<boolean> {
    if (!store.get().authed) return Promise.resolve(false);
    if (afterId) core.sendRequest(key, { since_id: afterId, limit: PAGE_ROWS });
    const caughtUp = catchUp.whenCaughtUp(key);
    const ask = holdsServerData(store.get(), key) ? requestDelta : requestNewestPage;
    ask(key, { force: true, deltaLimit: MAX_DELTA_ROWS });
    return caughtUp;
  }

  function reset(): void {
    cacheMissedAt.clear();
    marks.cacheRead.clear();
  }

  return { request, requestNow, reset };
}
