import { pushDebugEvent } from "../../../core/diagnostics/debug-events";

/** Keeps the server from being asked for the same thing twice within a while. */
export function createRepeatBudgets() {
  const askedAt = new Map<string, number>();

  function record(key: string, mode: string): void {
    askedAt.set(`${key}:${mode}`, performance.now());
  }

  /** Answers whether the request may go now, and if so records it. */
  function pass(key: string, mode: string, budgetMs: number): boolean {
    const remainingMs = (askedAt.get(`${key}:${mode}`) ?? -budgetMs) + budgetMs - performance.now();
    if (remainingMs > 0) pushDebugEvent("history.request.blocked_budget", { key, mode, remaining_ms: remainingMs });
    else record(key, mode);
    return remainingMs <= 0;
  }

  /** For a request that was lost: the next one may go at once. */
  function forget(key: string, mode: string): void {
    askedAt.delete(`${key}:${mode}`);
  }

  return { pass, record, forget, clear: (): void => askedAt.clear() };
}
