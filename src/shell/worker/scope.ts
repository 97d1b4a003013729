import type { MessageToPage } from "../../core/platform/service-worker/protocol";

declare const self: ServiceWorkerGlobalScope;

export const scope = self;

/** Every window of the origin, whether this worker controls it or not. */
export function findWindows(): Promise<readonly WindowClient[]> {
  return scope.clients.matchAll({ type: "window", includeUncontrolled: true });
}

/** Answers false when the receiver has gone. */
export function postToPage(receiver: { postMessage: (message: unknown) => void }, message: MessageToPage): boolean {
  try {
    receiver.postMessage(message);
    return true;
  } catch {
    return false;
  }
}

export async function broadcast(message: MessageToPage): Promise<void> {
  for (const client of await findWindows()) postToPage(client, message);
}

/** For work that the worker can do without, such as caching: a failure becomes null. */
export function orNull<Value>(work: Promise<Value>): Promise<Value | null> {
  return work.catch(() => null);
}
