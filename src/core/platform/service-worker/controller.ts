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
