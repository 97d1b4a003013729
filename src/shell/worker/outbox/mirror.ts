/** The copy of a page's unsent messages, which outlives its tab and is handed to the next one. */
import { registerOutboxSync } from "../../../core/platform/service-worker/background-sync";
import { orNull, scope } from "../scope";
import { getOutboxItemsForUser, replaceOutboxForUser } from "./database";
import { flushOutboxQueue } from "./flush";
import { normalizeOutboxSync, outboxItemsToMap } from "./records";

/**
 * The copy replaces all that was stored for this user, so a message missing from `outbox` is
 * forgotten.
 */
export async function storeOutboxCopy(userId: string, outbox: unknown): Promise<void> {
  if (!userId) return;
  const records = normalizeOutboxSync(userId, outbox);
  await replaceOutboxForUser(userId, records);
  // This also holds for an empty list, so clearing an outbox asks for no sync.
  if (records.every(({ status }) => status === "sent")) return;
  const registered = await orNull(registerOutboxSync(scope.registration));
  // Only an explicit `false` leads to a flush here; a null from `orNull` does not.
  if (registered === false) await flushOutboxQueue();
}

/**
 * Without a port, the optional call skips its argument too, and the database is not read.
 */
export async function answerOutboxRequest(userId: string, port: MessagePort | undefined): Promise<void> {
  port?.postMessage({ outbox: outboxItemsToMap(await getOutboxItemsForUser(userId)) });
}
