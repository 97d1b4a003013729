import type { ReportIncident } from "../../core/diagnostics/report-incident";
import type { AppState } from "../../core/model/app-state";
import { isCalledOff } from "../messages/local-removal";
import { applyOutboxFromSource } from "../stores/delivery-state";
import { settleLateEntries } from "./match-rows";
import { withoutSocket } from "./message-stage";
import { findEntry, findLine, withRestoredLines } from "./outbox-lines";
import { groupByChat, isOnHold, listOutbox, normalizeOutbox, type OutboxItem } from "./outbox-records";
import { syncOutboxToServiceWorker } from "./worker-copy";

const SYNC_INCIDENT = "delivery_outbox_worker_sync_failed";
const SYNC_INCIDENT_SPACING_MS = 60_000;

/**
 * A full disk can leave the worker with an outdated copy, whose messages have been sent since. So they count as tried
 * more than once, and the chat's history is looked at before they go. One on hold may wait for days, and an equal text
 * from that time would pass for it.
 */
function inDoubt(item: OutboxItem): OutboxItem {
  const entry = withoutSocket(item);
  return isOnHold(entry) ? entry : { ...entry, attempts: (entry.attempts ?? 0) + 2, lastAttemptAt: Date.now() };
}

/** The worker's copy is always the older one, so it may only add messages that this page has never known. */
export function mergeWorkerOutbox(state: AppState, copy: unknown, wasKnown: (localId: string) => boolean): AppState {
  const held = listOutbox(state.outbox);
  const isLost = (item: OutboxItem) =>
    !wasKnown(item.localId) && !findEntry(state, item) && !findLine(state, item) && !isCalledOff(state, item);
  const added = listOutbox(normalizeOutbox(copy)).filter(isLost).map(inDoubt);

  const withLines = withRestoredLines(state, groupByChat(added));
  const merged = applyOutboxFromSource(withLines, groupByChat([...held, ...added]), { source: "cache" });
  return settleLateEntries(merged, added);
}

export async function postWorkerCopy(userId: string, state: AppState, reportIncident: ReportIncident): Promise<void> {
  const { ok, status, pending, registered, error } = await syncOutboxToServiceWorker(userId, state.outbox);
  if (ok || !pending) return;
  reportIncident(
    SYNC_INCIDENT,
    { user_id: userId, status, registered, pending, reason: error ?? status },
    { key: `${SYNC_INCIDENT}:${userId}:${status}`, dedupeMs: SYNC_INCIDENT_SPACING_MS },
  );
}
