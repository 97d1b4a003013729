import type { HistoryResult } from "../history-result";
import { type PageName, pageNameOf } from "../live-changes";
import { SMALL_PAGE_ROWS } from "./history-limits";

const SMALL_DELTA_ROWS = 100;
/** Much faster than 64 kbit/s, and slower than 3G. */
const LETTERS_PER_MS = 20;
/** Delays beyond what the answer's length explains. */
const LATE_DELAY_MS = 1000;
const QUICK_DELAY_MS = 400;
const LATE_MS = 3000;
/** The client gives up a silent connection sooner. What has waited for longer is never answered. */
const NEVER_MS = 60_000;

/**
 * 200 long texts can take a slow connection a minute. Nothing else comes in meanwhile, and the client takes it for dead.
 * So after a late answer every chat begins with a small page, and gets whole ones once that has come in time. This ends
 * as soon as 25 messages or more come quickly, in any answer but a preview.
 */
export function createSlowLink() {
  const underWay = new Map<string, { askedAt: number; limit: number }>();
  let isLate = false;
  /** The chat that may have whole pages meanwhile. The texts of others may be longer. */
  let trustedKey = "";

  /** An answer is late even before it has come. */
  function isSlow(): boolean {
    for (const [name, { askedAt }] of underWay) {
      const ms = performance.now() - askedAt;
      if (ms > NEVER_MS) underWay.delete(name);
      else if (ms > LATE_MS) isLate = true;
    }
    return isLate;
  }

  function limitFor(page: PageName, wanted: number): number {
    const { key, beforeId, preview } = page;
    const most = beforeId === null ? SMALL_DELTA_ROWS : key === trustedKey ? wanted : SMALL_PAGE_ROWS;
    const limit = isSlow() ? Math.min(wanted, most) : wanted;
    const name = pageNameOf(page);
    // Previews are asked for in dozens, and wait for each other. If a page is asked for again, what comes first answers
    // the first request.
    if (limit > 1 && !preview && !underWay.has(name)) underWay.set(name, { askedAt: performance.now(), limit });
    return limit;
  }

  /** Answers whether this is a small page that has come in time. */
  function onAnswer(answer: HistoryResult): boolean {
    const { key, rows, isSmall } = answer;
    const name = pageNameOf(answer);
    const asked = underWay.get(name);
    // It can be a preview, another tab's page or, with more rows, the late answer to an earlier request.
    if (!asked || rows.length > asked.limit) return false;
    underWay.delete(name);
    const ms = performance.now() - asked.askedAt;
    // An answer has to be written out again to learn its length. One that has come at once is spared that.
    const delayMs = ms < QUICK_DELAY_MS ? ms : ms - JSON.stringify(rows).length / LETTERS_PER_MS;
    const isInTime = isSmall && asked.limit === SMALL_PAGE_ROWS && ms < LATE_MS;
    if (isInTime) trustedKey = key;
    else if (delayMs > LATE_DELAY_MS) {
      isLate = true;
      trustedKey = "";
    }
    if (rows.length >= SMALL_PAGE_ROWS && delayMs < QUICK_DELAY_MS) isLate = false;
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
