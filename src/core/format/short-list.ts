/** The first items joined by commas, and "…" when there are more. */
export function formatShortList(items: readonly string[], shownMax: number): string {
  return `${items.slice(0, shownMax).join(", ")}${items.length > shownMax ? "…" : ""}`;
}
