import { vi } from "vitest";

/** Changes the page's visibility and tells its listeners. */
export function setPageHidden(hidden: boolean): void {
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(hidden ? "hidden" : "visible");
  document.dispatchEvent(new Event("visibilitychange"));
}

type LockHolder = (lock: object | null) => unknown;

/**
 * Broadcast channels and named locks for several "tabs" inside one test, which must use fake timers.
 * Like the real ones they work only between turns: `settle` lets them.
 */
export function stubTabSharing() {
  const channels = new Set<FakeChannel>();
  const lockQueues = new Map<string, Promise<unknown>>();
  const faults = { postsFail: false };

  class FakeChannel extends EventTarget {
    constructor(readonly name: string) {
      super();
      channels.add(this);
    }

    postMessage(data: unknown): void {
      if (faults.postsFail) throw new Error("The channel is broken");
      for (const other of channels) {
        if (other === this || other.name !== this.name) continue;
        const event = new MessageEvent("message", { data: structuredClone(data) });
        queueMicrotask(() => channels.has(other) && other.dispatchEvent(event));
      }
    }

    close(): void {
      channels.delete(this);
    }
  }

  async function request(name: string, ...args: [LockOptions, LockHolder] | [LockHolder]): Promise<unknown> {
    const [{ ifAvailable }, hold] = args.length === 2 ? args : [{}, args[0]];
    const ahead = lockQueues.get(name);
    if (ifAvailable && ahead) return hold(null);
    const turn = Promise.resolve(ahead).then(() => hold({ name }));
    lockQueues.set(name, turn);
    await turn;
    return lockQueues.get(name) === turn && lockQueues.delete(name);
  }

  vi.stubGlobal("BroadcastChannel", FakeChannel);
  vi.stubGlobal("navigator", { onLine: true, userAgent: navigator.userAgent, locks: { request } });
  return { faults, settle: () => vi.advanceTimersByTimeAsync(0) };
}
