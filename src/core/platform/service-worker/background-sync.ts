import { OUTBOX_SYNC_TAG } from "./protocol";

interface SyncingRegistration {
  sync: { register: (tag: string) => Promise<void> };
}

function offersBackgroundSync(registration: object): registration is SyncingRegistration {
  return Boolean(Reflect.get(registration, "sync"));
}

/** Answers false where the browser has no background sync; rejects when it refuses. */
export async function registerOutboxSync(registration: ServiceWorkerRegistration): Promise<boolean> {
  if (!offersBackgroundSync(registration)) return false;
  await registration.sync.register(OUTBOX_SYNC_TAG);
  return true;
}
