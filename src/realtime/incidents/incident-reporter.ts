/*
 * Sends incidents to the server while keeping repeats quiet. A report is bounded, given its
 * context and reduced to a key; if the key's window is still open, it is dropped, otherwise a new
 * window starts and the incident goes out as a window event and as a frame. The windows live in
 * memory, separately for each reporter, until `reset` clears them.
 */
import type { ReportIncident } from "../../core/diagnostics/report-incident";
import type { Send } from "../../core/model/frames/gateway-message";
import { setStabilityHold } from "../../core/platform/updates/stability-hold";
import type { Store } from "../../core/store";
import {
  incidentSignature,
  sanitizeIncidentDetail,
  sanitizeIncidentText,
  withIncidentContext,
} from "./incident-detail";

const DEFAULT_WINDOW_MS = 30_000;
const MIN_WINDOW_MS = 1000;
const MAX_KEYS = 400;
const PRUNE_EVERY = 32;

/** After these an automatic update, with its reload, would only make matters worse. */
const HOLDING_KINDS = new Set(["history_request_timeout", "file_download_failed", "media_preview_failed"]);

interface IncidentReporterOptions {
  store: Store;
  send: Send;
}

export function createIncidentReporter({ store, send }: IncidentReporterOptions) {
  const silentUntil = new Map<string, number>();
  let reportCount = 0;

  function prune(now: number): void {
    // Sweeps on every 32nd call, or on each call once the map holds 400 keys.
    if (++reportCount % PRUNE_EVERY !== 0 && silentUntil.size < MAX_KEYS) return;
    // With the latest endings first, the keys beyond the limit are those whose windows would end
    // soonest.
    const endingLastFirst = [...silentUntil].sort(([, a], [, b]) => b - a);
    for (const [index, [key, until]] of endingLastFirst.entries()) {
      if (until <= now || index >= MAX_KEYS) silentUntil.delete(key);
    }
  }

  const report: ReportIncident = (rawKind, rawDetail = {}, options = {}) => {
    const state = store.get();
    const kind = sanitizeIncidentText(rawKind || "unknown");
    // An empty kind has become "unknown" by now; one of mere spaces is trimmed to nothing and
    // refused.
    if (!kind || !state.authed) return false;

    const detail = withIncidentContext(sanitizeIncidentDetail(rawDetail), state);
    const key = sanitizeIncidentText(options.key?.trim() || incidentSignature(kind, detail));
    const ttl = Math.max(MIN_WINDOW_MS, options.dedupeMs || DEFAULT_WINDOW_MS);
    const now = Date.now();
    prune(now);
    // A dropped repeat does not extend the window.
    if ((silentUntil.get(key) ?? 0) > now) return false;
    silentUntil.set(key, now + ttl);

    if (HOLDING_KINDS.has(kind.toLowerCase())) setStabilityHold(kind);
    window.dispatchEvent(new CustomEvent("tolvira:client-incident", { detail: { kind, detail, key, ttl } }));
    send({ type: "client_incident", incident_kind: kind, detail });
    return true;
  };

  return { report, reset: () => silentUntil.clear() };
}

export type IncidentReporter = ReturnType<typeof createIncidentReporter>;
