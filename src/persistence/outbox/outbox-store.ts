import type { OutboxMap } from "../../core/model/composer";
import { deviceStorage } from "../../core/platform/storage";
import { removeHistorySnapshots } from "../snapshot/snapshot-store";
import { userStoreKey } from "../stores/user-store";
import { normalizeOutbox } from "./outbox-records";

// Unlike the other per-user stores, this one holds the bare map, and holds it even when it is empty.
const outboxKey = (userId: string) => userStoreKey("outbox", 1, userId);

export function loadOutboxForUser(userId: string): OutboxMap {
  return userId ? normalizeOutbox(deviceStorage.getJson(outboxKey(userId))) : {};
}

export function saveOutboxForUser(userId: string, outbox: OutboxMap): void {
  if (!userId) return;
  const write = () => deviceStorage.setJson(outboxKey(userId), normalizeOutbox(outbox));
  if (write()) return;
  // History can be fetched again; an unsent message exists nowhere else.
  removeHistorySnapshots();
  write();
}
