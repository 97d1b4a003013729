import type { HistoryResult } from "../history-result";
import { type PageName, pageNameOf } from "../live-changes";
import { PAGE_ROWS } from "./history-limits";

const LATE_MS = 5000;
const QUICK_MS = 1000;
/** At this pace, 200 rows need 10 seconds. */
const QUICK_ROW_MS = 50;
const FEWER_ROWS = 50;
const FEWEST_ROWS = 25;

/**
 * How many rows a page may have. While 200 long texts come through a slow connection, nothing else does for a minute,
 * and the client takes the connection for dead. So after a late answer it asks for fewer, and for more again once full
 * pages come quickly.
 */
export function createPageRows() {
  let most = PAGE_ROWS;
  let wasQuick = true;
  const underWay = new Map<string, { at: number; limit: number }>();

  /** A page is late even before it has come. */
  function noteLatePages(): void {
    for (const page of underWay.values()) {
      if (performance.now() - page.at > LATE_MS) {
        most = Math.min(most, page.limit > FEWER_ROWS ? FEWER_ROWS : FEWEST_ROWS);
        // It counts once, and will not pass for quick.
        page.at = Number.NaN;
      }
    }
  }

  /** If the last page was not quick, those under way may be late, too. */
  function isSlow(): boolean {
    noteLatePages();
    return most < PAGE_ROWS || (!wasQuick && underWay.size > 0);
  }

  function limitFor(page: PageName, wanted: number): number {
    const limit = isSlow() ? Math.min(wanted, most) : wanted;
    if (limit >= FEWEST_ROWS) underWay.set(pageNameOf(page), { at: performance.now(), limit });
    return limit;
  }

  /** Answers whether the page was cut short, or null if another tab may have asked for fewer rows. */
  function onAnswer(answer: HistoryResult): boolean | null {
    noteLatePages();
    const { rows, hasMore } = answer;
    const name = pageNameOf(answer);
    const page = underWay.get(name);
    if (!page) return rows.length < PAGE_ROWS && hasMore !== false ? null : false;
    underWay.delete(name);
    const ms = performance.now() - page.at;
    wasQuick = ms < QUICK_MS;
    // With more rows, this is the late answer to an earlier request.
    if (page.limit > FEWER_ROWS || rows.length !== page.limit) return false;
    if (ms <= LATE_MS) most = most > FEWEST_ROWS && ms < page.limit * QUICK_ROW_MS ? PAGE_ROWS : FEWER_ROWS;
    return hasMore !== false;
  }

  /** What is under way is not waited for any longer. */
  function forget(): void {
    noteLatePages();
    underWay.clear();
  }

  return {
    isSlow,
    limitFor,
    onAnswer,
    forget,
    most: () => most,
    /** For a page that can do with fewer rows at first: how many, after the answer that has just come. */
    cautious: () => (wasQuick ? PAGE_ROWS : FEWEST_ROWS),
  };
}
