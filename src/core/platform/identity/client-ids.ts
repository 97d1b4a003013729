import { asText } from "../../readers";
import { deviceStorage, type SafeStorage, tabStorage } from "../storage";

const DEVICE_ID_KEY = "tolvira_device_id";
const INSTANCE_ID_KEY = "tolvira_instance_id_v1";

const runId = randomId();

/** Unique, but not a secret: `randomUUID` is missing on pages that are not a secure context. */
export function randomId(): string {
  return globalThis.crypto?.randomUUID?.() || `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 12)}`;
}

/** One per page load. */
export function getRunId(): string {
  return runId;
}

/** One per tab, kept across its reloads. A duplicated tab inherits it. */
export function getInstanceId(): string {
  return keptId(tabStorage, INSTANCE_ID_KEY) ?? `tab-${runId}`;
}

/** Tells open pages apart, also a duplicated tab from its source. */
export function getPageId(): string {
  return `${getInstanceId()}:${runId}`;
}

/** One per browser profile. */
export function getDeviceId(): string {
  return keptId(deviceStorage, DEVICE_ID_KEY) ?? `tmp-${runId}`;
}

function keptId(storage: SafeStorage, key: string): string | null {
  const stored = asText(storage.get(key));
  if (stored) return stored;
  const fresh = randomId();
  return storage.set(key, fresh) ? fresh : null;
}
