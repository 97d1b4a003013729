/*
 * Pages back through one chat until a given message is in the store. Each round looks for the
 * message, asks for the page below the oldest known id, and waits until the store shows that
 * something has arrived. The answer itself is never seen here: other code has to merge it into the
 * store, and the changed load signature is the only sign of it.
 */
import type { Send } from "../../core/model/frames/gateway-message";
import { clamp } from "../../core/numbers";
import type { Store } from "../../core/store";
import { findMessageIndexById } from "../messages/message-ids";
import {
  type HistoryLoadSignature,
  historyLoadSignature,
  historyRequestForChatKey,
  sameHistoryLoadSignature,
} from "./history-request";

interface SeekOptions {
  store: Store;
  send: Send;
  chatKey: string;
  msgId: number;
  /** Rows per page. */
  limit?: number;
  maxPages?: number;
  stepTimeoutMs?: number;
  shouldCancel?: () => boolean;
}

export type SeekResult =
  { status: "found"; idx: number } | { status: "not_found" | "no_conn" | "timeout" | "cancelled" };

const NOT_FOUND = { status: "not_found" } as const;

function waitForHistoryChange(
  store: Store,
  key: string,
  signature: HistoryLoadSignature,
  { timeoutMs, shouldCancel }: { timeoutMs: number; shouldCancel: () => boolean },
): Promise<"changed" | "timeout" | "cancelled"> {
  // `shouldCancel` is asked only at the start and when the store changes. If neither notices a
  // cancellation, the wait ends as a timeout.
  return new Promise((resolve) => {
    const timer = setTimeout(() => settle("timeout"), timeoutMs);
    const unsubscribe = store.subscribe(check);
    // Catches a change made between the taking of the signature and the subscription. It comes
    // after both constants because `settle` uses them.
    check();

    function check(): void {
      if (shouldCancel()) settle("cancelled");
      else if (!sameHistoryLoadSignature(signature, historyLoadSignature(store.get(), key))) settle("changed");
    }

    function settle(outcome: "changed" | "timeout" | "cancelled"): void {
      clearTimeout(timer);
      unsubscribe();
      resolve(outcome);
    }
  });
}

/** Loads older pages of one chat, one at a time, until the message is in its list or cannot come. */
export async function seekHistoryToMessage(options: SeekOptions): Promise<SeekResult> {
  const { store, send, chatKey, msgId, shouldCancel = () => false } = options;
  const request = historyRequestForChatKey(chatKey);
  // Written as a negation so that NaN is refused too.
  if (!request || !(msgId >= 1)) return NOT_FOUND;
  // Zero counts as not given, here and in the next two: 0 becomes 200 rows, while 5 becomes 20.
  const limit = clamp(options.limit || 200, 20, 400);
  const maxPages = clamp(options.maxPages || 8, 1, 20);
  const timeoutMs = clamp(options.stepTimeoutMs || 2400, 400, 15_000);

  function find(): SeekResult | null {
    const idx = findMessageIndexById(store.get().conversations[chatKey] ?? [], msgId);
    return idx < 0 ? null : { status: "found", idx };
  }

  let previousBeforeId: number | null = null;
  for (let page = 0; page < maxPages; page++) {
    const state = store.get();
    if (shouldCancel()) return { status: "cancelled" };
    if (!state.authed) return { status: "no_conn" };
    const found = find();
    if (found) return found;

    const signature = historyLoadSignature(state, chatKey);
    const beforeId = signature.cursor ?? signature.oldest ?? 0;
    // Older pages hold only lower ids. If the next page would end below 500, message 600 can no
    // longer come.
    const hasPassedIt = beforeId > 0 && beforeId <= msgId;
    // The same id twice means that the last change brought nothing older, and asking again would
    // not help.
    if (hasPassedIt || beforeId === previousBeforeId) return NOT_FOUND;
    previousBeforeId = beforeId;

    send({ ...request, before_id: beforeId, limit });
    const outcome = await waitForHistoryChange(store, chatKey, signature, { timeoutMs, shouldCancel });
    if (outcome !== "changed") return { status: outcome };
  }
  // The loop looks before it asks, so the last page has not been searched yet.
  return find() ?? NOT_FOUND;
}
