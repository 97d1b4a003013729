import { MINUTE_MS } from "../../units";

const DATETIME_LOCAL = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/;

/** The value form of a `datetime-local` field, in local time: "2026-05-13T09:30". */
export function formatDatetimeLocal(ms: number): string {
  const offsetMs = new Date(ms).getTimezoneOffset() * MINUTE_MS;
  return new Date(ms - offsetMs).toISOString().slice(0, "YYYY-MM-DDTHH:mm".length);
}

/** The moment that a `datetime-local` value names, cut to the minute, or null. */
export function parseDatetimeLocal(text: string): number | null {
  const [minute] = text.trim().match(DATETIME_LOCAL) ?? [];
  // A date and time without a zone is read as local time.
  const ms = minute ? Date.parse(minute) : Number.NaN;
  return Number.isFinite(ms) ? ms : null;
}

/** Why a time that the user has picked is refused. */
export const CHOOSE_TIME = "Выберите дату/время";
export const TIME_HAS_PASSED = "Время уже прошло — выберите будущее";
