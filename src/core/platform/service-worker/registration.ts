import { resultWithin } from "../../async/time-limit";

const READY_TIMEOUT_MS = 1500;
/** How long a new worker is given to take over. */
export const ACTIVATION_TIMEOUT_MS = 8000;

/** The browser's checks of the script go past the HTTP cache, or a new build could stay unseen for a day. */
export async function registerWorkerScript(): Promise<ServiceWorkerRegistration> {
  const registration = await navigator.serviceWorker.register("./sw.js", { updateViaCache: "none" });
  // Tools that block workers answer with nothing instead of refusing.
  if (!registration) throw new Error("registration_blocked");
  return registration;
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
