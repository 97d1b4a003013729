/**
 * Formats a byte count in steps of 1024, stopping at GB.
 */
const UNITS = ["B", "KB", "MB", "GB"];
const UNIT_STEP = 1024;

export function formatFileSize(bytes: number): string {
  // Written as a negation so that NaN also reads "0 B".
  if (!(bytes > 0)) return "0 B";
  let value = bytes;
  let unit = 0;
  while (value >= UNIT_STEP && unit < UNITS.length - 1) {
    value /= UNIT_STEP;
    unit += 1;
  }
  return `${value.toFixed(unit === 0 || value >= 100 ? 0 : 1)} ${UNITS[unit]}`;
}
