import { findWindows } from "../scope";
import { getAllOutboxItems, updateOutboxItems } from "./database";
import { oldestFirst, type ServiceWorkerOutboxRecord } from "./records";

const OUTBOX_SEND_LIMIT = 8;
const OUTBOX_RETRY_MIN_MS = 900;
const OUTBOX_SCHEDULE_GRACE_MS = 1200;

/** Takes one user's batch and answers the ids that the server accepted. */
type SendBatch = (batch: readonly ServiceWorkerOutboxRecord[]) => Promise<string[]>;

/** The worker is never given a session, so it delivers nothing and the messages wait for the next page. */
const leaveForNextPage: SendBatch = async () => [];

function isDue(record: ServiceWorkerOutboxRecord, now: number): boolean {
  if (record.status === "sent" || record.whenOnline) return false;
  return record.scheduleAt <= now + OUTBOX_SCHEDULE_GRACE_MS && now - record.lastAttemptAt >= OUTBOX_RETRY_MIN_MS;
}

export async function flushOutboxQueue(sendBatch = leaveForNextPage): Promise<void> {
  // An open page delivers its own outbox, and the worker never competes with it.
  if ((await findWindows()).length > 0) return;
  const records = await getAllOutboxItems();
  const now = Date.now();
  const due = records.filter((record) => isDue(record, now));
  for (const userId of new Set(due.map((record) => record.userId))) {
    const batch = oldestFirst(due.filter((record) => record.userId === userId)).slice(0, OUTBOX_SEND_LIMIT);
    const delivered = await sendBatch(batch);
    await updateOutboxItems(batch.filter(({ id }) => delivered.includes(id)).map((record) => markSent(record, now)));
  }
}

function markSent(record: ServiceWorkerOutboxRecord, now: number): ServiceWorkerOutboxRecord {
  return { ...record, status: "sent", attempts: record.attempts + 1, lastAttemptAt: now, updatedAt: now };
}
