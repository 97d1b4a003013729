import { resultWithin } from "../../async/time-limit";

const READY_TIMEOUT_MS = 1500;

/** The browser's checks of the script go past the HTTP cache, or a new build could stay unseen for a day. */
export function registerWorkerScript(): Promise<ServiceWorkerRegistration> {
  return navigator.serviceWorker.register("./sw.js", { updateViaCache: "none" });
}

export async function findRegistration(): Promise<ServiceWorkerRegistration | null> {
  return (await navigator.serviceWorker.getRegistration().catch(() => null)) ?? null;
}

export function waitServiceWorkerReady(timeoutMs = READY_TIMEOUT_MS): Promise<ServiceWorkerRegistration | null> {
  return resultWithin(navigator.serviceWorker.ready, timeoutMs);
}

/** The scope's registration, made now if there is none. Rejects when the browser refuses. */
export async function ensureWorkerRegistration(): Promise<ServiceWorkerRegistration> {
  return (await findRegistration()) ?? registerWorkerScript();
}
