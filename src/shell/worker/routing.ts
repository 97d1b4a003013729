import { STREAM_PATH } from "../../core/platform/service-worker/protocol";
import { MIB } from "../../core/units";

export const STREAM_PATH_RE = new RegExp(`^${STREAM_PATH}([^/?#]+)$`, "i");
const SHARE_PATH_RE = /\/share\/?$/i;
/** Addresses that the server answers with something other than the app: packages and the keyboard pages. */
const OUTSIDE_APP_RE = /^\/(downloads\/|(ios-input-(bar-test|lab)|(labs|repro)\/ios-input-assistant)(\.html|\/)?$)/i;

const RUNTIME_SPECIAL = ["/manifest.webmanifest", "/sw.js"];
const RUNTIME_PATH_RE = /^\/(assets|icons|skins)\//i;
const RUNTIME_EXT_RE = /\.(js|css|jpe?g|png|gif|webp|avif|svg|ico|woff2?|ttf|otf|wasm|webmanifest)$/i;
const RUNTIME_MAX_BYTES = 8 * MIB;

export type Route = "share" | "stream" | "navigation" | "asset";
type RequestFacts = Pick<Request, "url" | "method" | "mode" | "destination">;

/** Who answers the request; null leaves it to the browser. */
export function chooseRoute(request: RequestFacts, ownOrigin: string): Route | null {
  const url = new URL(request.url);
  if (url.origin !== ownOrigin) return null;
  if (SHARE_PATH_RE.test(url.pathname)) return request.method === "POST" ? "share" : null;
  if (request.method !== "GET") return null;
  if (STREAM_PATH_RE.test(url.pathname)) return "stream";
  if (isNavigationRequest(request)) return OUTSIDE_APP_RE.test(url.pathname) ? null : "navigation";
  return isStaticAssetUrl(url) ? "asset" : null;
}

function isNavigationRequest({ mode, destination }: RequestFacts): boolean {
  return mode === "navigate" || destination === "document";
}

function isStaticAssetUrl({ pathname }: URL): boolean {
  return RUNTIME_SPECIAL.includes(pathname) || RUNTIME_PATH_RE.test(pathname) || RUNTIME_EXT_RE.test(pathname);
}

/** No asset of the app is a page, but a network's sign-in page can come in place of one. */
export const isPage = ({ headers }: Response) => /html/i.test(headers.get("Content-Type") ?? "");

export function isCacheableResponse(response: Response): boolean {
  const { ok, headers } = response;
  const forbidden = /no-store|private/i.test(headers.get("Cache-Control") ?? "");
  const oversized = Number(headers.get("Content-Length")) > RUNTIME_MAX_BYTES;
  return ok && !isPage(response) && !forbidden && !oversized;
}
