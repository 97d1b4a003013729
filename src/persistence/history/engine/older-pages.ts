import { createDebouncer } from "../../../core/async/debounce";
import { createSpacing } from "../../../core/async/spacing";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { NO_CONNECTION } from "../../../core/guards";
import { getSelectedChatKeyAllowingMenu, selectedConversationKey } from "../../../core/model/state/selected-chat";
import { clamp } from "../../../core/numbers";
import { readCachedHistoryBefore } from "../../message-cache/history-cache";
import { getHistorySync } from "../history-sync";
import { isConfirmed, withCachedOlderRows } from "../merge-page";
import type { EngineCore } from "./engine-core";
import { MAX_DELTA_ROWS, PAGE_ROWS } from "./history-limits";
import type { HistoryRequestOptions } from "./newest-requests";

const MORE_BUDGET_MS = 3000;
const SKELETON_ROWS = 4;
const TRIGGER_HOLD_MS = 200;
const SAME_CHAT_GAP_MS = 900;
const BOTTOM_DELTA_GAP_MS = 45_000;
const COMPENSATION_QUIET_MS = 350;
const USER_SCROLL_FRESH_MS = 2500;
const TOP_RECHECK_MS = 400;
/** How long a scroll to the top counts as a wish for older messages. Longer than any of the throttles above. */
const TOP_WISH_MS = 4500;
const BOTTOM_MARGIN_PX = 24;
const VERY_TOP_PX = 4;
const FILL_SLACK_PX = 32;

export interface PagingView {
  chatHost: HTMLElement;
  /** Whether the view itself, not the user, has moved the scroll position within this time. */
  wasCompensatedWithin: (ms: number) => boolean;
}

interface ScrollEventFacts {
  scrollTop: number;
  scrollingUp: boolean;
  lastUserScrollAt: number;
}

/** Pages the open chat upwards, from the cache where it has no gap and from the server otherwise. */
export function createOlderPages(
  core: EngineCore,
  { chatHost, wasCompensatedWithin }: PagingView,
  requestNewest: (key: string, options?: HistoryRequestOptions) => void,
) {
  const { store, marks, bypass, patch } = core;
  const triggers = { scroll: createSpacing(SAME_CHAT_GAP_MS), fill: createSpacing(SAME_CHAT_GAP_MS) };
  const bottomDeltas = createSpacing(BOTTOM_DELTA_GAP_MS);
  const topRecheck = createDebouncer(recheckTop, TOP_RECHECK_MS);
  let topWish = { key: "", until: 0 };
  let holdUntil = 0;
  let wasCutOff = false;

  function requestMoreHistory(): void {
    const state = store.get();
    if (!state.authed) return;
    if (state.conn !== "connected") store.set({ status: NO_CONNECTION });
    else if (state.selected) pageUp(selectedConversationKey(state), "more");
  }

  function pageUp(key: string, mode: string): void {
    const state = store.get();
    if (marks.page.has(key)) return;
    // Messages from the device's own storage may have gaps between them. So the server's newest page comes first, and
    // older pages are put above that.
    if (!isConfirmed(getHistorySync(state, key))) requestNewest(key);
    else if (bypass.mayPageOlder(state, key, mode)) void loadOlderPage(key);
    else pushDebugEvent("history.blocked", { key, mode, reason: "hasMore=false" });
  }

  async function loadOlderPage(key: string): Promise<void> {
    const { selfId, historyCursor } = store.get();
    const cursor = historyCursor[key];
    if (!cursor) return;
    marks.page.add(key);
    patch(key, { loading: true, loadingSlots: SKELETON_ROWS });
    const { rows, meta } = await readCachedHistoryBefore(selfId, key, { beforeId: cursor, limit: PAGE_ROWS });

    const state = store.get();
    if (state.selfId !== selfId) return;
    // While the cache was read, another page may have come, or the chat may have been trimmed or cleared. Then these
    // rows no longer join the top of the chat.
    const isWanted = state.historyCursor[key] === cursor;
    const joinsCachedRun = meta !== null && cursor <= meta.max_id;
    const isCached = joinsCachedRun && (rows.length > 0 || meta.backfilled);
    if (isWanted && !isCached && askServer(key, cursor)) return;

    marks.page.delete(key);
    if (!isWanted || !isCached) core.endLoading(key);
    else if (rows.length > 0) store.set((current) => withCachedOlderRows(current, key, rows));
    else patch(key, { hasMore: false, loading: false });
  }

  function askServer(key: string, cursor: number): boolean {
    const state = store.get();
    if (!state.authed || selectedConversationKey(state) !== key) return false;
    if (!core.budgets.pass(key, "more", MORE_BUDGET_MS)) return false;
    marks.page.add(key);
    core.timeouts.arm(key, "before");
    core.logRequest(key, "more", { before: cursor, force: false, prefetchBefore: false, reason: "idb_miss" });
    core.sendRequest(key, { before_id: cursor, limit: PAGE_ROWS });
    return true;
  }

  /** The visible chat's key when it is at rest and may have older messages; otherwise the empty text. */
  function pageableKey(): string {
    const state = store.get();
    const key = getSelectedChatKeyAllowingMenu(state);
    if (performance.now() < holdUntil || wasCompensatedWithin(COMPENSATION_QUIET_MS)) return "";
    if (!state.authed || !state.historyLoaded[key]) return "";
    return !state.historyLoading[key] && !marks.page.has(key) && bypass.mayHaveOlder(state, key) ? key : "";
  }

  function trigger(key: string, mode: keyof typeof triggers): void {
    if (!store.get().historyCursor[key] || !triggers[mode].pass(key)) return;
    holdUntil = performance.now() + TRIGGER_HOLD_MS;
    pageUp(key, mode);
  }

  function maybeAutoLoadMoreOnScroll({ scrollTop, scrollingUp, lastUserScrollAt }: ScrollEventFacts): void {
    if (Date.now() - lastUserScrollAt >= USER_SCROLL_FRESH_MS) return;
    const { scrollHeight, clientHeight } = chatHost;
    if (scrollTop >= scrollHeight - clientHeight - BOTTOM_MARGIN_PX) {
      syncAtBottom();
      return;
    }
    const topZonePx = clamp(Math.round(clientHeight / 4), 96, 220);
    if (scrollTop > (scrollingUp ? topZonePx : VERY_TOP_PX)) return;
    topWish = { key: selectedConversationKey(store.get()), until: Date.now() + TOP_WISH_MS };
    pageFromTop();
  }

  function syncAtBottom(): void {
    const key = pageableKey();
    if (!key || !bottomDeltas.pass(key)) return;
    pushDebugEvent("history.bottom_sync", { key, mode: "scroll", deltaLimit: MAX_DELTA_ROWS });
    requestNewest(key, { deltaLimit: MAX_DELTA_ROWS });
  }

  function pageFromTop(): void {
    const key = pageableKey();
    if (key) trigger(key, "scroll");
    topRecheck.schedule();
  }

  /**
   * A throttle may have dropped the request of a user who scrolled to the very top. No further scroll event can come
   * from there, so the request is tried again by a timer.
   */
  function recheckTop(): void {
    const isWanted = Date.now() < topWish.until && topWish.key === selectedConversationKey(store.get());
    if (isWanted && chatHost.scrollTop <= VERY_TOP_PX) pageFromTop();
  }

  function maybeFillViewport(): void {
    const key = pageableKey();
    if (!key) return;
    if (wasCutOff) {
      wasCutOff = false;
      topWish.until = Date.now() + TOP_WISH_MS;
      topRecheck.schedule();
    }
    // A chat that is not displayed has no height and would ask for older messages without end.
    const { scrollHeight, clientHeight } = chatHost;
    if (clientHeight > 0 && scrollHeight <= clientHeight + FILL_SLACK_PX) trigger(key, "fill");
  }

  /**
   * The answer to a running request is lost. A user who waits for it at the top of the chat cannot scroll any further,
   * so the next connection asks again by itself.
   */
  function forgetConnection(): void {
    bottomDeltas.clear();
    wasCutOff = true;
  }

  return { requestMoreHistory, maybeAutoLoadMoreOnScroll, maybeFillViewport, forgetConnection };
}
