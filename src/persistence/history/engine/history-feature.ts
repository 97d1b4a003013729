import { scheduleIdle } from "../../../core/async/idle";
import { lazyModule } from "../../../core/async/lazy-module";
import { createSpacing } from "../../../core/async/spacing";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { getSelectedChatKeyAllowingMenu, selectedConversationKey } from "../../../core/model/state/selected-chat";
import { type HistoryResult, NO_HISTORY, readHistoryResult } from "../history-result";
import { getHistorySync, patchHistorySync, withAllHistoryPending } from "../history-sync";
import { isConfirmed } from "../merge-page";
import { createPendingAutoScroll } from "../pending-auto-scroll";
import { createCatchUp } from "./catch-up";
import { createEngineCore, type EngineOptions } from "./engine-core";
import { MAX_DELTA_ROWS } from "./history-limits";
import { createNewestRequests, type HistoryRequestOptions } from "./newest-requests";
import { createOlderPages, type PagingView } from "./older-pages";
import type { RequestTimeout } from "./request-timeouts";

const AUTO_RETRY_GAP_MS = 120_000;
const FORCED: HistoryRequestOptions = { force: true, deltaLimit: MAX_DELTA_ROWS };

interface HistoryOptions extends EngineOptions, PagingView {
  scrollToBottom: (key: string) => void;
}

/**
 * Decides when a chat's messages are asked for, from where and how often. The dispatcher applies the answers.
 * The requests, what each one proves, and their budgets are told in docs/history.md.
 */
export function createHistoryFeature(options: HistoryOptions) {
  const core = createEngineCore(options, onTimeout);
  const { store, marks, held, liveChanges, slowLink, missed, timeouts, bypass } = core;
  const autoScroll = createPendingAutoScroll(options.scrollToBottom);
  const catchUp = createCatchUp(core);
  const newest = createNewestRequests(core, catchUp, (key) => {
    if (key === selectedConversationKey(store.get())) autoScroll.markChatAutoScroll(key, true);
  });
  const older = createOlderPages(core, options, newest.request);
  const background = lazyModule(async () => {
    const { createBackgroundWork } = await import("../background/background-work");
    return createBackgroundWork(core, catchUp);
  });
  scheduleIdle(background.preload);
  const autoRetries = createSpacing(AUTO_RETRY_GAP_MS);
  const bootstrapped = new Set<string>();

  function handleHistoryResultMessage(frame: GatewayMessage): void {
    const answer = readHistoryResult(frame);
    if (!answer) return;
    const state = store.get();
    const { key, rows, beforeId, preview, hasMore, readUpToId } = answer;
    const facts = { rows: rows.length, before: beforeId, preview, hasMore, readUpToId };
    pushDebugEvent("history.result", { key, ...facts, hasHistoryLoading: Boolean(state.historyLoading[key]) });

    const isInTime = slowLink.onAnswer(answer);
    if (catchUp.onMessageBefore(answer)) return;
    bypass.onAnswer(state, answer);
    if (!preview) endRequest(answer, isInTime);
    background.peek()?.onAnswer(answer);
  }

  function endRequest(answer: HistoryResult, isInTime: boolean): void {
    const { key, beforeId } = answer;
    if (beforeId === null) {
      catchUp.onDelta(answer);
      return;
    }
    // The answer does not tell a page that the reader waits for from a prefetched one. If both are under way, it counts
    // for the reader's, and only that one has a time-out.
    const isPrefetched = !marks.page.delete(key) && marks.prefetch.stop(key);
    if (!isPrefetched) timeouts.forget(key, "before");
    if (beforeId === 0) catchUp.onNewestPage(answer, isInTime);
  }

  function onTimeout(timeout: RequestTimeout): void {
    const { key, mode, canRetry } = timeout;
    const isPage = mode === "before";
    if (!(isPage ? marks.page : marks.delta).delete(key)) return;
    const state = store.get();
    const isOpen = selectedConversationKey(state) === key;
    if (isPage && isOpen && state.historyLoading[key]) {
      store.set({ status: NO_HISTORY + (canRetry ? ", повторяем…" : ". Повторите позже.") });
    }

    if (!isOpen) {
      // The user has left the chat. It is marked as out of date, so that the unanswered request does not count against
      // its budget and keep the chat from asking when it is next opened.
      missed.note(key);
    } else if (canRetry && state.authed) {
      pushDebugEvent("history.timeout.retry", timeout);
      if (isPage && isConfirmed(getHistorySync(state, key)) && state.historyCursor[key]) older.requestMoreHistory();
      else newest.request(key, FORCED);
    }
    core.endLoading(key);
  }

  function retryAfresh(key: string): void {
    for (const mark of [marks.page, marks.delta]) mark.delete(key);
    timeouts.forget(key, "before", "delta");
    newest.request(key, FORCED);
  }

  function maybeAutoRetrySelected(): void {
    const state = store.get();
    const key = getSelectedChatKeyAllowingMenu(state);
    if (!key || !state.authed || state.historyLoading[key] || marks.page.has(key) || marks.delta.has(key)) return;
    if (!state.historyLoaded[key]) {
      if (missed.isUnasked(key) || autoRetries.pass(key)) retryAfresh(key);
    } else if (missed.isUnasked(key) && !state.historyPreviewOnly[key]) {
      // Opening a chat brings it up to date. But a chat that was covered by a page or a dialog when the connection
      // returned is not opened again when it reappears, so it is brought up to date here.
      newest.request(key, { deltaLimit: MAX_DELTA_ROWS, prefetchBefore: true });
    }
  }

  function maybeBootstrapPrefetch(state: AppState): void {
    const key = selectedConversationKey(state);
    const { loaded, loading, cursor } = getHistorySync(state, key);
    if (!state.authed || !state.selfId || !loaded || loading || !cursor) return;
    if (bootstrapped.has(key) || core.isAsking(key) || !bypass.mayHaveOlder(state, key)) return;
    bootstrapped.add(key);
    newest.request(key, { prefetchBefore: true });
  }

  function scheduleWarmup(): void {
    if (store.get().netLeader) background.want(scheduleWarmup)?.scheduleWarmup();
  }

  function scheduleBackfill(): void {
    if (store.get().netLeader) background.want(scheduleBackfill)?.scheduleBackfill();
  }

  function refreshPreviews(): void {
    background.want(refreshPreviews)?.previews.refresh();
  }

  function hasPendingActivityForUpdate(): boolean {
    return marks.page.size + marks.delta.size + marks.prefetch.count() > 0 || Boolean(background.peek()?.isBusy());
  }

  function dropRequests(): void {
    for (const set of [marks.page, marks.delta, bootstrapped]) set.clear();
    marks.prefetch.stopAll();
    slowLink.forget();
    timeouts.stopAll();
    background.peek()?.clear();
  }

  /**
   * An error frame does not say which request it refuses. So all are given up, or one chat would show "loading" for
   * good. Only deltas are still waited for: if one was refused, its time-out asks again, or the chat would lack messages
   * between those that it shows.
   */
  function clearPendingRequests(): void {
    background.peek()?.previews.onError();
    if (!hasPendingActivityForUpdate()) return;
    const loadingKeys = [...marks.page].filter((key) => store.get().historyLoading[key]);
    const deltaKeys = [...marks.delta];
    dropRequests();
    for (const key of deltaKeys) {
      marks.delta.add(key);
      timeouts.arm(key, "delta");
    }
    const endLoading = (state: AppState, key: string) => patchHistorySync(state, key, { loading: false });
    if (loadingKeys.length > 0) store.set((state) => loadingKeys.reduce(endLoading, state));
  }

  function forgetConnection(): void {
    core.forgetRoomLists();
    background.peek()?.previews.forgetConnection();
    dropRequests();
    liveChanges.forgetConnection();
    catchUp.abandon();
    bypass.clear();
    older.forgetConnection();
  }

  function onDisconnect(): void {
    clearPendingRequests();
    forgetConnection();
    for (const key of Object.keys(store.get().historySync)) missed.note(key);
    held.noteAll();
    // A chat also loads while a whole page follows its small one.
    for (const key of Object.keys(store.get().historyLoading)) core.endLoading(key);
    store.set(withAllHistoryPending);
  }

  /**
   * Must not write to the store. Each write draws the screen, which would ask for the open chat's history again, for
   * the user who is just leaving. The logout empties the state right after this.
   */
  function onLogout(): void {
    forgetConnection();
    newest.reset();
    missed.clear();
    held.clear();
    core.budgets.clear();
    autoRetries.clear();
    background.peek()?.previews.forgetUser();
    liveChanges.forgetUser();
  }

  return {
    ...autoScroll,
    requestHistory: (target: ChatTarget, request?: HistoryRequestOptions) =>
      newest.request(conversationKey(target), request),
    catchUp: newest.requestNow,
    heldUpTo: held.upTo,
    awaitsWholePage: catchUp.awaitsWholePage,
    noteMissed: missed.note,
    noteChange: liveChanges.noteChange,
    noteDeletions: liveChanges.noteDeletions,
    withLiveChanges: liveChanges.withLiveChanges,
    refreshPreviews,
    refreshAfterDeletion: (key: string, id: number) => background.peek()?.previews.onDeletion(key, id),
    forceRetrySelected: (target: ChatTarget) => retryAfresh(conversationKey(target)),
    maybeAutoRetrySelected,
    maybeBootstrapPrefetch,
    handleHistoryResultMessage,
    requestMoreHistory: older.requestMoreHistory,
    maybeAutoLoadMoreOnScroll: older.maybeAutoLoadMoreOnScroll,
    maybeFillViewport: older.maybeFillViewport,
    scheduleWarmup,
    scheduleBackfill,
    hasPendingActivityForUpdate,
    clearPendingRequests,
    onDisconnect,
    onLogout,
  };
}

export type HistoryFeature = ReturnType<typeof createHistoryFeature>;
