/*
 * Runs the answer check on fake timers with a real ledger, while the store and the history fetch
 * are mocked. An answer that comes in during the second fetch must keep the message from being
 * refused.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { Store } from "../../core/store";
import { createAnswerCheck } from "./answer-check";
import { createSendLedger } from "./send-ledger";

afterEach(() => vi.useRealTimers());

test("history that was asked for before a message was written does not fail that message", async () => {
  vi.useFakeTimers();
  const ledger = createSendLedger();
  const store = { set: vi.fn() } as unknown as Store;
  // The first answer is to the earlier request; the server's word on the message follows it.
  const catchUp = vi
    .fn(() => new Promise<boolean>((resolve) => setTimeout(resolve, 1000, true)))
    .mockResolvedValueOnce(true);
  ledger.record({ localId: "a", chatKey: "dm:1" }, 0);

  createAnswerCheck(store, ledger, catchUp).checkAnswers("dm:1");
  // Past the check's delay of 1500 ms, but before the second fetch ends at 2500.
  await vi.advanceTimersByTimeAsync(1600);
  expect(ledger.takeAccepted("dm:1", 7, "delivered")?.localId).toBe("a");
  await vi.runAllTimersAsync();
  expect(store.set).not.toHaveBeenCalled();
});
