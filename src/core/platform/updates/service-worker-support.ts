import { CACHE_PREFIX } from "../service-worker/protocol";
import { getDesktopBridge } from "../shells/desktop-bridge";
import { isNativePlatform } from "../shells/native-shell";

export const WORKER_NOT_REGISTERED = "Service Worker не зарегистрирован. Перезапустите приложение.";

/** The shells ship their own copy of the client, which a worker's cache would shadow. */
export function isServiceWorkerUsable(): boolean {
  if (!hasServiceWorker() || getDesktopBridge() || isNativePlatform()) return false;
  // The worker is made by the build, so the development server has none to register.
  if (import.meta.env.MODE === "development") return false;
  return /^(https?:)?$/.test(location.protocol);
}

/** A controlling worker answers the page's requests, mostly from its caches. */
export function isControlledByWorker(): boolean {
  return hasServiceWorker() && navigator.serviceWorker.controller !== null;
}

export async function cleanupServiceWorkerWhenUnsupported(): Promise<void> {
  if (hasServiceWorker() && !isServiceWorkerUsable()) await removeWorkerInstallation();
}

/** Removes every worker of the origin and the caches they keep. Downloaded files stay. Never fails. */
export async function removeWorkerInstallation(): Promise<void> {
  await Promise.allSettled([unregisterWorkers()]);
  await Promise.allSettled([deleteWorkerCaches()]);
}

async function unregisterWorkers(): Promise<void> {
  const registrations = await navigator.serviceWorker.getRegistrations();
  await Promise.allSettled(registrations.map((registration) => registration.unregister()));
}

async function deleteWorkerCaches(): Promise<void> {
  const names = (await caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX));
  await Promise.allSettled(names.map((name) => caches.delete(name)));
}

function hasServiceWorker(): boolean {
  try {
    return Boolean(navigator.serviceWorker);
  } catch {
    // A sandboxed frame throws on the mere access.
    return false;
  }
}
