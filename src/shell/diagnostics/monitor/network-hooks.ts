import type { Gateway } from "../../../realtime/connection/gateway";
import { redactDebugUrl, resolveAgainstPage, truncateText } from "../debug-values";
import { summarizeGatewayMessage } from "./frame-summary";
import type { HookContext } from "./hook-context";

export type WatchedGateway = Pick<Gateway, "send">;

const TRACKED_PATH = /\/(files|thumb|version|manifest|client\/(report|event)|update|__tolvira_cache__)|\.json$/i;
const REPORTED_SENDS = new Set([
  "message_read",
  "history",
  "file_get",
  "send",
  "file_downloaded",
  "file_upload_complete",
  "history_result",
  "auth",
  "authz_request",
  "authz_response",
  "message_delete",
  "search",
  "prefs_set",
  "update_check",
  "update_required",
  "client_update",
]);

function isTrackedFetchUrl(address: string): boolean {
  const url = resolveAgainstPage(address);
  return url?.origin === location.origin && TRACKED_PATH.test(url.pathname);
}

function describeRequest(input: RequestInfo | URL, init: RequestInit = {}) {
  const request = input instanceof Request ? input : null;
  const headers = init.headers ?? request?.headers ?? {};
  const entries = Array.isArray(headers) || headers instanceof Headers ? [...headers] : Object.entries(headers);
  return {
    address: request?.url ?? String(input),
    method: (init.method ?? request?.method ?? "GET").toUpperCase(),
    range: entries.find(([name]) => name.toLowerCase() === "range")?.[1],
  };
}

export function patchFetchForDebug({ push, pushError, requestReport, signal }: HookContext): void {
  const plainFetch = globalThis.fetch;

  globalThis.fetch = async (input, init) => {
    const { address, method, range } = describeRequest(input, init);
    if (!isTrackedFetchUrl(address)) return plainFetch(input, init);
    const url = redactDebugUrl(address);
    const startedAt = Date.now();
    push("fetch.start", { method, url, ...(range && { range: truncateText(range, 80) }) });

    const response = await plainFetch(input, init).catch((error: unknown) => {
      pushError("fetch.err", error, { method, url, ms: Date.now() - startedAt });
      requestReport("fetch_error");
      throw error;
    });
    push("fetch.res", {
      status: response.status,
      ok: response.ok,
      url: url || redactDebugUrl(response.url),
      ct: truncateText(response.headers.get("Content-Type") ?? "", 120),
      cl: truncateText(response.headers.get("Content-Length") ?? "", 40),
      ms: Date.now() - startedAt,
    });
    requestReport("fetch");
    return response;
  };

  signal.addEventListener("abort", () => {
    globalThis.fetch = plainFetch;
  });
  push("fetch.patch", { ok: true });
}

export function patchGatewaySendForDebug(gateway: WatchedGateway, { push, requestReport, signal }: HookContext): void {
  const plainSend = gateway.send;

  gateway.send = (frame, tag) => {
    push("gateway.out", summarizeGatewayMessage({ ...frame }));
    const ok = plainSend.call(gateway, frame, tag);
    push("gateway.out.result", { type: frame.type, ok });
    if (REPORTED_SENDS.has(frame.type)) requestReport("gateway_out");
    return ok;
  };

  signal.addEventListener("abort", () => {
    gateway.send = plainSend;
  });
  push("gateway.patch", { ok: true });
}

export function hookIncomingFrames({ push, requestReport, signal }: HookContext): void {
  globalThis.__tolvira_debug_on_gateway_in = (frame) => {
    push("gateway.in", summarizeGatewayMessage(frame));
    requestReport("gateway_in");
  };
  signal.addEventListener("abort", () => Reflect.deleteProperty(globalThis, "__tolvira_debug_on_gateway_in"));
}
