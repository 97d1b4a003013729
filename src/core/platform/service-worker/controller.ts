import type { MessageToWorker } from "./protocol";

/** The worker that controls the page, else the registration's active one, else null. */
export async function getServiceWorkerController(): Promise<ServiceWorker | null> {
  try {
    const container = navigator.serviceWorker;
    return container.controller ?? (await container.getRegistration())?.active ?? null;
  } catch {
    return null;
  }
}

export function nearestWorker(registration?: ServiceWorkerRegistration): ServiceWorker | null {
  const registered = registration?.active ?? registration?.waiting ?? registration?.installing;
  return navigator.serviceWorker.controller ?? registered ?? null;
}

/** Answers whether the message left the page. */
export function postToWorker(
  worker: ServiceWorker | null,
  message: MessageToWorker,
  transfer: Transferable[] = [],
): boolean {
  try {
    worker?.postMessage(message, transfer);
    return worker !== null;
  } catch {
    return false;
  }
}
