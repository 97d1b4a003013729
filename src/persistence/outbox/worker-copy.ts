/** The page's side of the outbox copy that the service worker keeps for the next tab. Nothing here throws. */
import { resultWithin } from "../../core/async/time-limit";
import type { OutboxMap } from "../../core/model/composer";
import { registerOutboxSync } from "../../core/platform/service-worker/background-sync";
import { getServiceWorkerController, postToWorker } from "../../core/platform/service-worker/controller";
import type { MessageToWorker } from "../../core/platform/service-worker/protocol";
import { asRecord, asText, isRecord, type UnknownRecord } from "../../core/readers";
import { stageOf } from "./message-stage";
import { hasPendingOutbox, normalizeOutbox } from "./outbox-records";

const OUTBOX_WORKER_REPLY_TIMEOUT_MS = 900;

export interface OutboxWorkerSyncResult {
  ok: boolean;
  status:
    | "skipped_no_user"
    | "skipped_no_controller"
    | "post_failed"
    | "synced_no_pending"
    | "synced"
    | "register_failed";
  /** The copy holds a message that still has to be sent. */
  pending: boolean;
  /** A background sync was registered. */
  registered: boolean;
  error?: string | null;
}

let mirroredUserId: string | null = null;

/**
 * The user whose outbox the page copies to the worker. Must be set only after the worker's own copy has been read,
 * which the first copy overwrites.
 */
export function setServiceWorkerOutboxUser(userId: string | null): void {
  mirroredUserId = asText(userId) || null;
}

export function getServiceWorkerOutboxUser(): string | null {
  return mirroredUserId;
}

/** Messages that are on the connection already must not be sent a second time. */
function toWorkerForm(outbox: OutboxMap): OutboxMap {
  const chats = Object.entries(normalizeOutbox(outbox)).flatMap(([key, entries]) => {
    const waiting = entries.filter((entry) => stageOf(entry) !== "written");
    return waiting.length > 0 ? [[key, waiting] as const] : [];
  });
  return Object.fromEntries(chats);
}

function failureText(error: unknown): string | null {
  return asText(isRecord(error) ? error.message : error) || null;
}

export async function syncOutboxToServiceWorker(user: string, outbox: OutboxMap): Promise<OutboxWorkerSyncResult> {
  const userId = user.trim();
  const copy = toWorkerForm(outbox);
  const pending = hasPendingOutbox(copy);
  const unsynced = { ok: false, pending, registered: false };
  if (!userId) return { ...unsynced, status: "skipped_no_user" };
  const worker = await getServiceWorkerController();
  if (!worker) return { ...unsynced, ok: !pending, status: "skipped_no_controller" };
  try {
    worker.postMessage({ type: "PWA_OUTBOX_SYNC", userId, outbox: copy } satisfies MessageToWorker);
  } catch (error) {
    return { ...unsynced, status: "post_failed", error: failureText(error) };
  }
  if (!pending) return { ...unsynced, ok: true, status: "synced_no_pending" };
  try {
    const registered = await registerOutboxSync(await navigator.serviceWorker.ready);
    return { ok: true, status: "synced", pending, registered };
  } catch (error) {
    return { ...unsynced, status: "register_failed", error: failureText(error) };
  }
}

/** The worker's copy as it came, still to be normalised; null without a timely answer. */
export async function requestOutboxFromServiceWorker(user: string): Promise<UnknownRecord | null> {
  const userId = user.trim();
  if (!userId) return null;
  const worker = await getServiceWorkerController();
  const { port1, port2 } = new MessageChannel();
  const reply = new Promise<unknown>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
  });
  const asked = postToWorker(worker, { type: "PWA_OUTBOX_REQUEST", userId }, [port2]);
  const { outbox } = asRecord(asked && (await resultWithin(reply, OUTBOX_WORKER_REPLY_TIMEOUT_MS)));
  port1.close();
  return isRecord(outbox) ? outbox : null;
}

export async function clearServiceWorkerOutbox(user: string): Promise<void> {
  const userId = user.trim();
  if (userId) postToWorker(await getServiceWorkerController(), { type: "PWA_OUTBOX_CLEAR", userId });
}
