import type { OutboxEntry } from "../../core/model/composer";
import type { ChatMessage, MessageStatus } from "../../core/model/message";

/** How far an own text has come. docs/delivery.md tells what each means, and what leads from one to the next. */
type MessageStage = "waiting" | "written" | "in doubt" | "accepted" | "arrived" | "failed";

/**
 * The outbox entry tells it for as long as there is one. Without it nothing will send the message, so one that has no
 * server id counts as failed. If the server has it after all, the chat's history will show that.
 */
export function stageOf(entry: OutboxEntry | undefined, line?: ChatMessage): MessageStage {
  if (!entry) return line?.id ? "arrived" : "failed";
  if (entry.status === "sending") return "written";
  if (entry.status === "sent") return "accepted";
  return entry.attempts ? "in doubt" : "waiting";
}

/** Whether the message is still to be written to a socket, for the first time or again. */
export function isToBeWritten(entry: OutboxEntry | undefined): boolean {
  const stage = stageOf(entry);
  return stage === "waiting" || stage === "in doubt";
}

/** The delivery mark of a line that has no server id. */
export function markWithoutId(entry: OutboxEntry | undefined): MessageStatus {
  const stage = stageOf(entry);
  if (stage === "failed") return "error";
  return stage === "written" ? "sending" : "queued";
}

/** `newestId` is that of the chat, as far as it is known. */
export function asWritten<Entry extends OutboxEntry>(
  entry: Entry,
  lastAttemptAt: number,
  newestId: number | undefined,
): Entry {
  const { attempts = 0 } = entry;
  const isFirst = attempts === 0 && newestId !== undefined;
  return { ...entry, status: "sending", attempts: attempts + 1, lastAttemptAt, ...(isFirst && { afterId: newestId }) };
}

/** What becomes of an entry when no socket carries its message any more. */
export function withoutSocket<Entry extends OutboxEntry>(entry: Entry): Entry {
  return stageOf(entry) === "written" ? { ...entry, status: "queued" } : entry;
}
