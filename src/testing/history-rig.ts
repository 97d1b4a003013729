/*
 * Runs the real history feature against a small server that is played in memory. A history request
 * is answered at once, but the answer waits in `inTransit` until `deliverNext` or `settle` hands
 * it to the engine and the dispatcher. Store changes trigger the calls that a render would make,
 * and these may send further requests. Tests call `useFakeClock` themselves where they need to
 * control time, and `pageToTop` relies on it.
 */
import { vi } from "vitest";
import { lateBound } from "../core/async/late-bound";
import type { AppState } from "../core/model/app-state";
import type { FrameOf, GatewayMessage, Send } from "../core/model/frames/gateway-message";
import { detectDeviceCaps } from "../core/platform/device/device-caps";
import { createHistoryFeature, type HistoryFeature } from "../persistence/history/engine/history-feature";
import { getHistorySync } from "../persistence/history/history-sync";
import { clearCachedConversation } from "../persistence/message-cache/history-cache";
import { BASE_TS, PEER, PEER_ID, PEER_KEY, SELF_ID } from "./messages";
import { signedIn } from "./signed-in";

export function idRange(first: number, last: number): number[] {
  // Both ends are included: 3 to 5 gives 3, 4, 5.
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}

export function wireRow(id: number, overrides: object = {}) {
  return { id, from: PEER_ID, to: SELF_ID, ts: BASE_TS + id, text: `message ${id}`, ...overrides };
}

/** What a server is free to do. */
export interface Liberties {
  maxRows?: number;
  /** Whether a delta with too many messages begins later, in place of ending earlier. */
  sendsNewest?: boolean;
}

/** What a server that holds these messages answers. */
function answerFor(request: FrameOf<"history">, ids: readonly number[], liberties: Liberties): GatewayMessage {
  // Without `maxRows` the request's own limit holds; a smaller `maxRows` makes the server answer
  // with fewer rows than were asked for.
  const { maxRows = Infinity, sendsNewest } = liberties;
  const { peer, since_id, before_id = 0, preview } = request;
  const limit = Math.min(request.limit, maxRows);
  const answer = { type: "history_result", peer, preview };
  const rowsOf = (page: number[]) => page.map((id) => wireRow(id));
  // A missing or zero `since_id` asks for a page of older messages instead.
  if (since_id) {
    const newer = ids.filter((id) => id > since_id);
    // With ids 1 to 10, `since_id` 4 and a limit of 3, this gives 5 to 7, or 8 to 10 with
    // `sendsNewest`. The ids must be in ascending order.
    return { ...answer, since_id, rows: rowsOf(sendsNewest ? newer.slice(-limit) : newer.slice(0, limit)) };
  }
  // A `before_id` of 0 means the newest page. With ids 1 to 10, `before_id` 8 and a limit of 3,
  // the rows are 5 to 7 and `has_more` is true.
  const older = ids.filter((id) => !before_id || id < before_id);
  return { ...answer, before_id, has_more: older.length > limit, rows: rowsOf(older.slice(-limit)) };
}

/** The database's own tasks stay real. */
export function useFakeClock(): void {
  vi.useFakeTimers({ toFake: ["Date", "performance", "setTimeout", "clearTimeout"] });
}

/** Waits until the cache has done what it was asked, and what that led to. Only a write queues behind reads. */
export async function cacheSettled(): Promise<void> {
  for (let round = 0; round < 3; round++) await clearCachedConversation(SELF_ID, "room:none");
}

/** The real store, engine and dispatcher, with the render loop's calls, before a server that holds `serverIds`. */
export function historyRig(serverIds: readonly number[], overrides: Partial<AppState> = {}, liberties: Liberties = {}) {
  const { store, receive: dispatch } = signedIn(overrides, {
    history: lateBound<HistoryFeature>(() => history, "history"),
  });
  const requests: FrameOf<"history">[] = [];
  /** Written by the server and not yet read by the client. */
  const inTransit: GatewayMessage[] = [];
  const chatHost = document.createElement("div");
  const reportIncident = vi.fn(() => true);
  const scrollToBottom = vi.fn();

  // Frames other than history requests are refused with false and leave no trace in `requests`.
  const send: Send = (frame) => {
    if (frame.type !== "history") return false;
    requests.push(frame);
    return inTransit.push(answerFor(frame, serverIds, liberties)) > 0;
  };

  const history = createHistoryFeature({
    store,
    deviceCaps: detectDeviceCaps(),
    chatHost,
    reportIncident,
    scrollToBottom,
    wasCompensatedWithin: () => false,
    send,
  });

  const stop = store.subscribe(() => {
    history.applyPendingAutoScrollAfterRender(store.get());
    if (!store.get().authed) return;
    history.scheduleWarmup();
    history.scheduleBackfill();
    history.maybeFillViewport();
    history.maybeAutoRetrySelected();
    history.maybeBootstrapPrefetch(store.get());
  });

  function receive(frame: GatewayMessage): void {
    // The engine sees a result before the dispatcher does.
    if (frame.type === "history_result") history.handleHistoryResultMessage(frame);
    dispatch(frame);
  }

  function deliverNext(): void {
    const frame = inTransit.shift();
    if (frame) receive(frame);
  }

  async function settle(): Promise<void> {
    // The body runs once even with nothing in transit, so that cache work alone can finish. A
    // request sent during that work keeps the loop going.
    do {
      deliverNext();
      await cacheSettled();
    } while (inTransit.length > 0);
  }

  function open(): void {
    store.set({ selected: PEER });
    history.requestHistory(PEER, { prefetchBefore: true });
  }

  function disconnect(): void {
    // Answers not yet read are lost with the connection, so they are dropped before the engine
    // hears of it.
    inTransit.length = 0;
    store.set({ conn: "disconnected", authed: false });
    history.onDisconnect();
  }

  const record = () => getHistorySync(store.get(), PEER_KEY);

  async function pageToTop(): Promise<void> {
    await settle();
    // The page count is bounded, so the loop ends even if `hasMore` never becomes false.
    for (let page = 0; record().hasMore !== false && page <= serverIds.length; page++) {
      vi.advanceTimersByTime(3000);
      history.requestMoreHistory();
      await settle();
    }
  }

  return {
    ...{ store, send, history, chatHost, requests, inTransit, reportIncident, scrollToBottom },
    ...{ receive, deliverNext, settle, open, disconnect, pageToTop, record, stop },
    // Nothing is requested here directly; the store subscription sets the engine going again.
    reconnect: () => store.set({ conn: "connected", authed: true }),
    ids: () => store.get().conversations[PEER_KEY]?.map((line) => line.id) ?? [],
  };
}
