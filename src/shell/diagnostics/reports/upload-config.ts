import { parseDebugFlag } from "../../../core/diagnostics/debug-events";
import { clamp } from "../../../core/numbers";
import { deviceStorage } from "../../../core/platform/storage";
import { asNumber, asText } from "../../../core/readers";
import { resolveAgainstPage } from "../debug-values";

const DEFAULT_INTERVAL_MS = 90_000;
const MIN_INTERVAL_MS = 10_000;
const MAX_INTERVAL_MS = 300_000;
const DEFAULT_REPORT_PATH = "/debug/client/report";
const REPORT_PATH_END = /\/client\/report\/?$/;

const KEYS = {
  endpoint: "tolvira_debug_report_url",
  eventEndpoint: "tolvira_debug_event_url",
  enabled: "tolvira_debug_report",
  interval: "tolvira_debug_report_interval",
};

export interface DebugUploadConfig {
  endpoint: string;
  eventEndpoint: string;
  token: string;
  eventToken: string;
  enabled: boolean;
  intervalMs: number;
  autoUpload: boolean;
}

/** The value of the first of these parameters that the page's address has. */
function readParam(...names: string[]): string | null {
  const query = new URLSearchParams(location.search);
  return names.map((name) => query.get(name)).find((value) => value !== null) ?? null;
}

/** Anyone can send the user a link with parameters, so reports go to the app's own origin or nowhere. */
function normalizeReportUrl(text: string | null): string {
  const url = text?.trim() ? resolveAgainstPage(text.trim()) : null;
  return url?.origin === location.origin && /^https?:$/.test(url.protocol) ? url.href : "";
}

function readEndpoint(key: string, ...params: string[]): string {
  return normalizeReportUrl(readParam(...params)?.trim() || deviceStorage.get(key));
}

function deriveDebugEventUrl(reportUrl: string): string {
  if (!reportUrl) return "";
  const { origin, pathname, search } = new URL(reportUrl);
  if (REPORT_PATH_END.test(pathname)) return origin + pathname.replace(REPORT_PATH_END, "/client/event") + search;
  return `${origin}${pathname.replace(/\/$/, "")}/client/event`;
}

function clampReportIntervalMs(text: string | null): number {
  const intervalMs = Math.round(asNumber(text) ?? 0);
  return intervalMs > 0 ? clamp(intervalMs, MIN_INTERVAL_MS, MAX_INTERVAL_MS) : DEFAULT_INTERVAL_MS;
}

function readIntervalMs(): number {
  const asked = clampReportIntervalMs(readParam("debug_report_interval"));
  const leftOpen = asked === DEFAULT_INTERVAL_MS && readParam("debug_report_upload") === null;
  return leftOpen ? clampReportIntervalMs(deviceStorage.get(KEYS.interval)) : asked;
}

/** The tokens are never stored: the hosting page sets them anew each time. */
function storeSettings({ endpoint, eventEndpoint, enabled, intervalMs }: DebugUploadConfig): void {
  if (endpoint) deviceStorage.set(KEYS.endpoint, endpoint);
  if (eventEndpoint) deviceStorage.set(KEYS.eventEndpoint, eventEndpoint);
  deviceStorage.set(KEYS.enabled, enabled ? "1" : "0");
  deviceStorage.set(KEYS.interval, String(intervalMs));
}

export function readDebugReportConfig(): DebugUploadConfig {
  const token = asText(Reflect.get(globalThis, "__TOLVIRA_DEBUG_TOKEN__"));
  const wanted = parseDebugFlag(readParam("debug_report")) || parseDebugFlag(deviceStorage.get(KEYS.enabled));
  const defaultEndpoint = wanted && token ? normalizeReportUrl(DEFAULT_REPORT_PATH) : "";
  const endpoint = readEndpoint(KEYS.endpoint, "debug_report_url", "dbg_report_url") || defaultEndpoint;
  const eventEndpoint = readEndpoint(KEYS.eventEndpoint, "debug_event_url", "dbg_event_url");
  const config = {
    endpoint,
    eventEndpoint: eventEndpoint || deriveDebugEventUrl(endpoint),
    token,
    eventToken: asText(Reflect.get(globalThis, "__TOLVIRA_DEBUG_EVENT_TOKEN__")) || token,
    enabled: wanted && endpoint !== "",
    intervalMs: readIntervalMs(),
    autoUpload: parseDebugFlag(readParam("debug_event_upload", "debug_report_upload") ?? "1") && endpoint !== "",
  };
  const persist = readParam("debug_persist", "dbg_persist", "debug_report_persist", "dbg_report_persist");
  if (parseDebugFlag(persist)) storeSettings(config);
  return config;
}
