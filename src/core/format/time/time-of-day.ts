/** Local time as "HH:MM". */
export function formatTimeHm(seconds: number): string {
  const date = new Date(seconds * 1000);
  // An invalid date would otherwise give "NaN:NaN", as its hours and minutes are NaN.
  if (Number.isNaN(date.getTime())) return "??:??";
  return [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, "0")).join(":");
}
