import { asFlag, asPositiveInteger, asText, isRecord } from "../../core/readers";

/**
 * What the cache knows about one conversation. Its rows are one unbroken run, from `min_id` to
 * `max_id`, and above that any number of loose rows (previews, live messages, deltas) with gaps between them.
 */
export interface HistoryCacheMeta {
  uid: string;
  convo: string;
  /** Milliseconds since the epoch, as are the two check times. */
  updated: number;
  min_id: number;
  /**
   * The newest id of the run, and 0 while there is none. New messages are asked for from here on. So a loose row must
   * never raise it, or the messages in the gap before that row would never be fetched.
   */
  max_id: number;
  /** The run starts with the conversation's first message. */
  backfilled: boolean;
  tail_checked_at?: number;
  delta_checked_at?: number;
}

/** How the rows of one write were asked for. A live message has none of these. */
export interface PageOrigin {
  /** 0 for the newest page, and null for a delta. */
  beforeId?: number | null;
  hasMore?: boolean | null;
  preview?: boolean;
  isSmall?: boolean;
  /** Up to this id, the conversation has no other messages than the page's. */
  provenUpTo?: number | null;
}

export function emptyMeta(uid: string, convo: string): HistoryCacheMeta {
  return { uid, convo, updated: 0, min_id: 0, max_id: 0, backfilled: false };
}

export function readMeta(value: unknown): HistoryCacheMeta | null {
  if (!isRecord(value) || !asText(value.uid) || !asText(value.convo)) return null;
  const whole = (field: string) => asPositiveInteger(value[field]) ?? 0;
  const checkTime = (field: string) => whole(field) > 0 && { [field]: whole(field) };
  return {
    uid: asText(value.uid),
    convo: asText(value.convo),
    updated: whole("updated"),
    min_id: whole("min_id"),
    max_id: whole("max_id"),
    backfilled: asFlag(value.backfilled),
    ...checkTime("tail_checked_at"),
    ...checkTime("delta_checked_at"),
  };
}

type Placement = "joins" | "replaces" | "loose";

/** `lowest` and `highest` are the page's ids, both 0 when it is empty. */
function placePage(meta: HistoryCacheMeta, lowest: number, highest: number, origin: PageOrigin): Placement {
  const { beforeId = null, hasMore, preview, isSmall } = origin;
  if (beforeId === null) return "loose";
  // The page is complete between these two ids.
  const from = hasMore === false ? 0 : lowest;
  const to = beforeId || highest;
  const hasRun = meta.max_id > 0;
  if (hasRun && from <= meta.max_id && to >= meta.min_id) return "joins";
  // A newest page with a gap to the stored run replaces the run. A preview or a small page doesn't: a few messages are
  // not worth losing a whole run for. Nor does a page that lies below the run, which is a late copy from another tab.
  const startsRun = beforeId === 0 && (!preview || hasMore === false);
  return startsRun && (!hasRun || (from > meta.max_id && !isSmall)) ? "replaces" : "loose";
}

/**
 * The conversation's record after a write. The caller must delete the messages below its `min_id`, since others may be
 * missing between them and the run.
 */
export function metaAfterWrite(meta: HistoryCacheMeta, ids: number[], origin: PageOrigin): HistoryCacheMeta {
  const now = Date.now();
  const highest = Math.max(0, ...ids);
  const lowest = Math.min(highest, ...ids);
  const lowerMin = Math.min(meta.min_id || lowest, lowest || meta.min_id);
  const isFirstPage = origin.hasMore === false;
  const stamped = {
    ...meta,
    updated: now,
    ...(origin.beforeId === 0 && { tail_checked_at: now }),
    ...(typeof origin.beforeId !== "number" && { delta_checked_at: now }),
  };

  switch (placePage(meta, lowest, highest, origin)) {
    case "joins": {
      const max_id = Math.max(meta.max_id, highest);
      return { ...stamped, min_id: lowerMin, max_id, backfilled: meta.backfilled || isFirstPage };
    }
    case "replaces":
      return { ...stamped, min_id: lowest || meta.min_id, max_id: highest, backfilled: isFirstPage };
    case "loose":
      return { ...stamped, min_id: meta.max_id > 0 ? meta.min_id : lowerMin };
  }
}
