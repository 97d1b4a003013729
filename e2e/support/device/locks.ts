import type { Page } from "@playwright/test";

/** For `prepare`: the browser offers no named locks, as on every page that is not a secure context. */
export function withoutLocks(page: Page): Promise<unknown> {
  return page.context().addInitScript(() => Reflect.deleteProperty(Navigator.prototype, "locks"));
}

/** For `prepare`: every request for a named lock is refused. */
export function withLocksRefused(page: Page): Promise<unknown> {
  return page.context().addInitScript(() => {
    const refuse = () => Promise.reject(new DOMException("Not allowed here", "SecurityError"));
    Object.defineProperty(Navigator.prototype, "locks", { value: { request: refuse, query: refuse } });
  });
}
