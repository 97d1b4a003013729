import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry } from "../../core/model/composer";
import { isToBeWritten } from "./message-stage";
import { isOnHold, type OutboxItem } from "./outbox-records";

/** A message due within this much counts as due now. */
export const outboxScheduleGraceMs = 1200;
const OUTBOX_RETRY_SPACING_MS = 900;
const OUTBOX_DRAIN_MAX_ENTRIES = 12;
export const FOLLOWER_POLL_MS = 2500;

interface OutboxDrainPlan {
  /** What to send now, in the order in which it was due. */
  drainable: OutboxItem[];
  nextScheduleAt: number | null;
  /** When something that is held back may be tried. */
  retryAt: number | null;
  blocked: "none" | "not_authed" | "no_connection" | "not_leader";
}

const earlier = (time: number | null, other: number) => Math.min(time ?? other, other);

/** When the message was to go out, in milliseconds. */
const dueAt = ({ scheduleAt, ts }: OutboxEntry) => scheduleAt ?? ts * 1000;
const byDueTime = (a: OutboxEntry, b: OutboxEntry) => dueAt(a) - dueAt(b);

/** Whether a new message must join the queue so as not to overtake an earlier one. */
export function hasBacklog(state: AppState, chatKey: string): boolean {
  return (state.outbox[chatKey] ?? []).some((entry) => isToBeWritten(entry) && !isOnHold(entry));
}

function blockerOf({ authed, selfId, conn, netLeader }: AppState): OutboxDrainPlan["blocked"] {
  if (!authed || !selfId) return "not_authed";
  if (conn !== "connected") return "no_connection";
  return netLeader ? "none" : "not_leader";
}

export function planOutboxDrain(state: AppState, nowMs: number): OutboxDrainPlan {
  const plan: OutboxDrainPlan = { drainable: [], nextScheduleAt: null, retryAt: null, blocked: blockerOf(state) };
  const candidates: OutboxItem[] = [];

  for (const [chatKey, entries] of Object.entries(state.outbox)) {
    // An entry that must wait out its spacing holds up the later ones of its chat.
    let heldUp = false;
    for (const entry of entries.filter(isToBeWritten).sort(byDueTime)) {
      const { scheduleAt = 0, lastAttemptAt = 0 } = entry;
      if (scheduleAt > nowMs + outboxScheduleGraceMs) {
        plan.nextScheduleAt = earlier(plan.nextScheduleAt, scheduleAt);
      } else if (Math.abs(nowMs - lastAttemptAt) < OUTBOX_RETRY_SPACING_MS) {
        plan.retryAt = earlier(plan.retryAt, lastAttemptAt + OUTBOX_RETRY_SPACING_MS);
        heldUp = true;
      } else if (!heldUp) {
        candidates.push({ ...entry, chatKey });
      }
    }
  }

  if (plan.blocked === "not_leader" && candidates.length > 0) {
    plan.retryAt = earlier(plan.retryAt, nowMs + FOLLOWER_POLL_MS);
  }
  if (plan.blocked !== "none") return plan;

  const isOnline = new Map(state.friends.map(({ id, online }) => [id, online]));
  const ready = candidates.filter(({ whenOnline, to }) => !whenOnline || !to || isOnline.get(to));
  if (ready.length > OUTBOX_DRAIN_MAX_ENTRIES) plan.retryAt = earlier(plan.retryAt, nowMs + OUTBOX_RETRY_SPACING_MS);
  return { ...plan, drainable: ready.sort(byDueTime).slice(0, OUTBOX_DRAIN_MAX_ENTRIES) };
}
