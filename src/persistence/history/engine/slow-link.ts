import type { HistoryResult } from "../history-result";
import { type PageName, pageNameOf } from "../live-changes";
import { SMALL_PAGE_ROWS } from "./history-limits";

const SMALL_DELTA_ROWS = 100;
const LATE_MS = 3000;

/** How long an answer may take. One with few rows tells soon that the connection is slow. */
const dueMs = (rows: number) => Math.min(1000 + 10 * rows, LATE_MS);
/** With 64 kbit/s it takes longer, however short the texts are. */
const quickMs = (rows: number) => 100 + 10 * rows;

/**
 * 200 long texts can take a slow connection a minute. Nothing else comes in meanwhile, and the client takes it for dead.
 * So after a late answer every chat begins with a small page, and gets whole ones once that has come in time. As many
 * rows that come quickly end this.
 */
export function createSlowLink() {
  const underWay = new Map<string, { askedAt: number; limit: number }>();
  let isLate = false;
  /** The chat that may have whole pages meanwhile. The texts of others may be longer. */
  let trustedKey = "";

  function noteLate(): void {
    isLate = true;
    trustedKey = "";
  }

  /** An answer is late even before it has come. */
  function isSlow(): boolean {
    for (const [name, { askedAt }] of underWay) {
      if (performance.now() - askedAt <= LATE_MS) continue;
      underWay.delete(name);
      noteLate();
    }
    return isLate;
  }

  function mostRows({ key, beforeId }: PageName): number {
    if (!isSlow() || (beforeId !== null && key === trustedKey)) return Number.POSITIVE_INFINITY;
    return beforeId === null ? SMALL_DELTA_ROWS : SMALL_PAGE_ROWS;
  }

  function limitFor(page: PageName, wanted: number): number {
    const limit = Math.min(wanted, mostRows(page));
    if (limit > 1) underWay.set(pageNameOf(page), { askedAt: performance.now(), limit });
    return limit;
  }

  /** Answers whether this is a small page that has come in time. */
  function onAnswer(answer: HistoryResult): boolean {
    isSlow();
    const { key, rows, isSmall } = answer;
    const name = pageNameOf(answer);
    const asked = underWay.get(name);
    // Without a request, another tab has asked for the page. With more rows, it is the late answer to an earlier request.
    if (!asked || rows.length > asked.limit) return false;
    underWay.delete(name);
    const ms = performance.now() - asked.askedAt;
    const isInTime = isSmall && asked.limit === SMALL_PAGE_ROWS;
    if (isInTime) trustedKey = key;
    else if (ms > dueMs(rows.length)) noteLate();
    if (rows.length >= SMALL_PAGE_ROWS && ms < quickMs(rows.length)) isLate = false;
    return isInTime;
  }

  /** What is under way is not waited for any longer. */
  function forget(): void {
    isSlow();
    underWay.clear();
  }

  return {
    isSlow,
    limitFor,
    onAnswer,
    forget,
    trust(key: string): void {
      trustedKey = key;
    },
  };
}
