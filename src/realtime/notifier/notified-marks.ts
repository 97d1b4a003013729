import { deviceStorage } from "../../core/platform/storage";
import { asInteger, asRecord } from "../../core/readers";
import { DAY_MS } from "../../core/units";

const STORAGE_KEY = "tolvira_notify_notified_v1";
const MAX_MARKS = 800;
const RETENTION_MS = DAY_MS;

/** When some tab last acted on each event. Stored, so that a reload does not repeat an alert. */
export function loadNotifiedMarks() {
  const stored = Object.entries(asRecord(deviceStorage.getJson(STORAGE_KEY)));
  let stamps = newestMarks(stored.map(([mark, ts]) => [mark, asInteger(ts) ?? 0]));

  const stampOf = (mark: string): number => stamps.get(mark) ?? 0;

  /** Keeps the newer of two stamps. */
  function stamp(mark: string, ts: number): void {
    if (ts <= stampOf(mark)) return;
    stamps = newestMarks([...stamps.set(mark, ts)]);
    deviceStorage.setJson(STORAGE_KEY, Object.fromEntries(stamps));
  }

  return { stampOf, stamp };
}

function newestMarks(entries: [mark: string, ts: number][]): Map<string, number> {
  const oldest = Date.now() - RETENTION_MS;
  const kept = entries.filter(([mark, ts]) => mark && ts >= oldest);
  return new Map(kept.sort(([, a], [, b]) => a - b).slice(-MAX_MARKS));
}
