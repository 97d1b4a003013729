import type { OutboxMap } from "../../core/model/composer";
import { deviceStorage, tabStorage } from "../../core/platform/storage";
import { isRecord } from "../../core/readers";
import { userStoreKey } from "../stores/user-store";
import { normalizeOutbox } from "./outbox-records";

// Unlike the other per-user stores, this one holds the bare map, and holds it even when it is empty.
export const outboxKey = (userId: string) => userStoreKey("tolvira_outbox_v1", userId);

/** Null when nothing readable is stored, which is not the same as an outbox that another tab has emptied. */
export function loadOutboxForUser(userId: string): OutboxMap | null {
  const stored = deviceStorage.getJson(outboxKey(userId));
  return isRecord(stored) ? normalizeOutbox(stored) : null;
}

/** Answers false when the device refused the write. */
export function saveOutboxForUser(userId: string, outbox: OutboxMap): boolean {
  return deviceStorage.setJson(outboxKey(userId), normalizeOutbox(outbox));
}

/** What the device has refused is kept for this tab alone, whose storage has a quota of its own. */
export function saveSpareOutbox(userId: string, outbox: OutboxMap): void {
  if (Object.keys(outbox).length > 0) tabStorage.setJson(outboxKey(userId), outbox);
  else tabStorage.remove(outboxKey(userId));
}

export function loadSpareOutbox(userId: string): OutboxMap {
  return normalizeOutbox(tabStorage.getJson(outboxKey(userId)));
}
