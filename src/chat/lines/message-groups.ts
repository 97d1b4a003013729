import type { ChatMessage } from "../../core/model/message";
import { clamp } from "../../core/numbers";

const GROUP_GAP_SECONDS = 121;
const MIN_GAP_SECONDS = 10;
const MAX_GAP_SECONDS = 1800;

type GroupRole = "start" | "middle" | "end" | "single";

/** A line's place among the consecutive lines of one sender. */
export interface GroupPlace {
  continues: boolean;
  tail: boolean;
}

/**
 * Whether `b` continues the run of messages of `a`'s sender. An own message has the time of this device until the history
 * brings the server's, which can be later.
 */
export function isSameMessageGroup(a?: ChatMessage, b?: ChatMessage, maxGapSeconds = GROUP_GAP_SECONDS): boolean {
  if (!a || !b || a.kind === "sys" || a.kind !== b.kind) return false;
  if (!a.from || a.from !== b.from || (a.room ?? "") !== (b.room ?? "")) return false;
  const step = b.ts - a.ts;
  const maxStep = clamp(maxGapSeconds || GROUP_GAP_SECONDS, MIN_GAP_SECONDS, MAX_GAP_SECONDS);
  return (step >= 0 || b.kind === "out") && step <= maxStep;
}

/** Whom a forwarded message names as its sender; undefined for a message of its own. */
function originOf(message?: ChatMessage): string | undefined {
  return message?.forward && (message.forward.from ?? "");
}

/** Whether two neighbouring photos may stand in one album, which names the origin of its first photo only. */
export function isSameAlbumGroup(a?: ChatMessage, b?: ChatMessage): boolean {
  return isSameMessageGroup(a, b) && originOf(a) === originOf(b);
}

function messageGroupRole({ continues, tail }: GroupPlace): GroupRole {
  if (continues) return tail ? "end" : "middle";
  return tail ? "single" : "start";
}

export function applyGroupRole(line: HTMLElement, place: GroupPlace): void {
  const role = messageGroupRole(place);
  const formerRole = line.getAttribute("data-msg-group-role");
  if (role === formerRole) return;
  if (formerRole) line.classList.remove(`msg-group-${formerRole}`);
  line.classList.toggle("msg-cont", place.continues);
  line.classList.toggle("msg-tail", place.tail);
  line.classList.add(`msg-group-${role}`);
  line.setAttribute("data-msg-group-role", role);
}
