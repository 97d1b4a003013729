const DAY = { day: "2-digit", month: "short" } as const;
const DAY_WITH_YEAR = { ...DAY, year: "numeric" } as const;
const DAY_WITH_TIME = { ...DAY, hour: "2-digit", minute: "2-digit" } as const;
const NUMERIC_DAY_WITH_TIME = { ...DAY_WITH_TIME, month: "2-digit" } as const;

// A formatter is slow to make, and start-up needs none.
const formatters = new Map<Intl.DateTimeFormatOptions, Intl.DateTimeFormat>();

/** The day asked for last. A chat asks about hundreds of messages in a row, and most are of one day. */
let latestDay = { startMs: 0, endMs: 0, key: "" };
let latestZone = 0;

/** Names the time zone. When the user has travelled, what was kept in the former one is forgotten. */
export function followTimeZone(): number {
  const zone = new Date().getTimezoneOffset();
  if (zone !== latestZone) {
    formatters.clear();
    latestDay.endMs = 0;
  }
  latestZone = zone;
  return zone;
}

/** Empty for a time that no calendar holds. */
function formatDate(date: Date, options: Intl.DateTimeFormatOptions): string {
  followTimeZone();
  if (Number.isNaN(date.getTime())) return "";
  const formatter = formatters.get(options) ?? new Intl.DateTimeFormat("ru-RU", options);
  formatters.set(options, formatter);
  return formatter.format(date);
}

/** Names the local calendar day of a time in seconds; empty for a time that no calendar holds. */
export function dayKey(ts: number): string {
  const timeMs = ts * 1000;
  if (timeMs >= latestDay.startMs && timeMs < latestDay.endMs) return latestDay.key;
  const date = new Date(timeMs);
  if (Number.isNaN(date.getTime())) return "";
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  const [startMs, endMs] = [new Date(year, month, day).getTime(), new Date(year, month, day + 1).getTime()];
  latestDay = { startMs, endMs, key: `${year}-${month + 1}-${day}` };
  return latestDay.key;
}

export function formatDayLabel(ts: number): string {
  const date = new Date(ts * 1000);
  return formatDate(date, date.getFullYear() === new Date().getFullYear() ? DAY : DAY_WITH_YEAR) || "—";
}

export function formatDayAndTime(timeMs: number): string {
  return formatDate(new Date(timeMs), DAY_WITH_TIME);
}

export function formatDayOfMonth(timeMs: number): string {
  return formatDate(new Date(timeMs), DAY);
}

/** As in "05.03, 14:07". */
export function formatShortDateAndTime(timeMs: number): string {
  return formatDate(new Date(timeMs), NUMERIC_DAY_WITH_TIME);
}
