import { createKeyedTimers } from "../../../core/async/keyed-timers";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { ReportIncident } from "../../../core/diagnostics/report-incident";
import type { FrameOf, Send } from "../../../core/model/frames/gateway-message";
import type { HistorySyncRecord } from "../../../core/model/sync-status";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";
import type { Store } from "../../../core/store";
import { historyRequestForChatKey } from "../history-request";
import { patchHistorySync } from "../history-sync";
import { createLiveChanges } from "../live-changes";
import { createHeldMessages } from "./held-messages";
import { historyLimitsFor } from "./history-limits";
import { createMissedNews } from "./missed-news";
import { createPagingBypass } from "./paging-bypass";
import { createRepeatBudgets } from "./repeat-budgets";
import { createRequestTimeouts, type RequestTimeout } from "./request-timeouts";
import { createSlowLink } from "./slow-link";

const PREFETCH_HOLD_MS = 10_000;

export interface EngineOptions {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
  reportIncident: ReportIncident;
}

export type PageFields = Pick<FrameOf<"history">, "since_id" | "before_id" | "limit" | "preview">;

/** What every part of the engine shares: the way to the server, and the record of what is being asked. */
export function createEngineCore(options: EngineOptions, onTimeout: (timeout: RequestTimeout) => void) {
  const { store, send, deviceCaps, reportIncident } = options;

  /**
   * The chats that wait for an answer, by kind of request. An answer does not name its request, so a chat may have only
   * one of each kind under way, or the two answers could not be told apart.
   */
  const marks = {
    page: new Set<string>(),
    delta: new Set<string>(),
    prefetch: createKeyedTimers(PREFETCH_HOLD_MS),
    cacheRead: new Set<string>(),
  };

  const held = createHeldMessages(store);
  const liveChanges = createLiveChanges();
  const slowLink = createSlowLink();

  function sendRequest(key: string, fields: PageFields): void {
    const { before_id: beforeId = null, preview = false } = fields;
    if (beforeId === 0) held.note(key);
    const page = { key, beforeId, preview };
    liveChanges.onPageAsked(page);
    const request = historyRequestForChatKey(key);
    if (request) send({ ...request, ...fields, limit: slowLink.limitFor(page, fields.limit) });
  }

  function logRequest(key: string, mode: string, detail: object): void {
    pushDebugEvent("history.request", { key, kind: key.startsWith("dm:") ? "dm" : "room", mode, ...detail });
  }

  function patch(key: string, fields: Partial<HistorySyncRecord>): void {
    store.set((state) => patchHistorySync(state, key, fields));
  }

  /** Takes the chat's loading indicator away, unless another page or a read of the cache is still under way for it. */
  function endLoading(key: string): void {
    if (!store.get().historyLoading[key] || marks.page.has(key) || marks.cacheRead.has(key)) return;
    patch(key, { loading: false });
  }

  let formerBoards: unknown;

  function forgetRoomLists(): void {
    formerBoards = store.get().boards;
  }

  /**
   * Whether the lists of groups and boards, in this order, have come on this connection. Until then they may hold a room
   * that the user was removed from meanwhile. The server would refuse to tell of it, and the user wonder at the error.
   */
  const areRoomsListed = () => store.get().boards !== formerBoards;

  return {
    store,
    deviceCaps,
    limits: historyLimitsFor(deviceCaps),
    marks,
    held,
    liveChanges,
    slowLink,
    missed: createMissedNews(),
    budgets: createRepeatBudgets(),
    bypass: createPagingBypass(),
    timeouts: createRequestTimeouts({
      store,
      timeoutMs: deviceCaps.historyRequestTimeoutMs,
      reportIncident,
      onTimeout,
    }),
    isAsking: (key: string) => marks.page.has(key) || marks.delta.has(key) || marks.prefetch.has(key),
    forgetRoomLists,
    areRoomsListed,
    sendRequest,
    logRequest,
    patch,
    endLoading,
  };
}

export type EngineCore = ReturnType<typeof createEngineCore>;
