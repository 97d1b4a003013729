import { joinDetails } from "../../../core/format/details";
import { formatHandle } from "../../../core/format/labels";
import type { FriendEntry, UserProfile } from "../../../core/model/directory";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../../core/units";

/** 0 when the server has not said, or said something that is no date. */
export function lastSeenMs({ last_seen_at }: FriendEntry): number {
  return new Date(last_seen_at ?? 0).getTime() || 0;
}

function formatLastSeen(timeMs: number): string | null {
  if (timeMs <= 0) return null;
  const ageMs = Date.now() - timeMs;
  if (ageMs < MINUTE_MS) return "был(а) только что";
  if (ageMs < HOUR_MS) return `был(а) ${Math.floor(ageMs / MINUTE_MS)} мин назад`;
  if (ageMs < DAY_MS) return `был(а) ${Math.floor(ageMs / HOUR_MS)} ч назад`;
  const date = new Date(timeMs);
  return `был(а) ${[date.getDate(), date.getMonth() + 1].map((part) => String(part).padStart(2, "0")).join(".")}`;
}

/** The second line of a contact with whom nothing was said yet. */
export function contactPresenceLine(friend: FriendEntry, profile: UserProfile | undefined): string | null {
  const presence = friend.online ? "в сети" : formatLastSeen(lastSeenMs(friend));
  return joinDetails(presence, formatHandle(friend.handle || profile?.handle)) || null;
}
