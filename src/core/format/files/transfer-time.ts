import { formatDayOfMonth } from "../time/day";
import { formatTimeHm } from "../time/time-of-day";

/** A transfer keeps no time of its own, but its local id holds the moment it began; 0 when it does not. */
export function transferTimeFromLocalId(localId: string): number {
  return Number(/^ft-(\d+)-/.exec(localId)?.[1] ?? 0);
}

export function formatTransferGroupTime(timeMs: number): string {
  if (!timeMs) return "";
  const seconds = timeMs / 1000;
  const time = formatTimeHm(seconds);
  const isDaysAgo = (days: number) => {
    const date = new Date();
    date.setDate(date.getDate() - days);
    return date.toDateString() === new Date(timeMs).toDateString();
  };
  if (isDaysAgo(0)) return `Сегодня ${time}`;
  return isDaysAgo(1) ? `Вчера ${time}` : `${formatDayOfMonth(timeMs)} · ${time}`;
}
