const SUPPRESS_UNTIL = "data-ctx-suppress-until";

/** A long press marks its row, so that the click which ends the press does not open the chat as well. */
export function isRowClickSuppressed(row: Element): boolean {
  return Number(row.getAttribute(SUPPRESS_UNTIL)) > Date.now();
}

export function suppressRowClickFor(row: Element, ms: number): void {
  row.setAttribute(SUPPRESS_UNTIL, String(Date.now() + ms));
}

export function clearRowClickSuppression(row: Element): void {
  row.removeAttribute(SUPPRESS_UNTIL);
}
