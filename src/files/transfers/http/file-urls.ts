// File addresses come from the gateway, each with its own bearer token. The tokens stay in this
// page's memory and travel only in a header, never in an address.

import { getPublicBaseUrl } from "../../../core/platform/network/endpoints";
import { parseUrl } from "../../../core/platform/network/urls";
import { isNativePlatform } from "../../../core/platform/shells/native-shell";

const FILE_URL_TOKEN_MAX = 512;
const TOKEN_PARAMETERS = ["t", "token"];
const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

export interface AuthorizedFileUrl {
  url: string;
  headers: Record<string, string>;
}

/** Oldest first. */
const tokensByUrl = new Map<string, string>();

/** The shells serve the page from the device, where a relative file address would lead nowhere. */
function fileBase(): string {
  const { protocol, hostname, href } = location;
  const servedLocally =
    protocol === "file:" || (isNativePlatform() && /^https?:$/.test(protocol) && LOOPBACK_HOSTS.includes(hostname));
  return servedLocally ? getPublicBaseUrl() || "http://localhost/" : href;
}

function isTokenParameter(pair: string): boolean {
  const parameter = new URLSearchParams(pair);
  return TOKEN_PARAMETERS.some((name) => parameter.has(name));
}

/** The absolute address without token parameters. The others stay byte for byte: a signature may cover them. */
function resolveFileUrl(url: string): string {
  const resolved = url && parseUrl(url, fileBase());
  if (!resolved) return url;
  resolved.search = resolved.search
    .slice(1)
    .split("&")
    .filter((pair) => !isTokenParameter(pair))
    .join("&");
  return resolved.href;
}

export function registerFileUrlToken(url: string, token: string): void {
  if (!url || !token) return;
  const key = resolveFileUrl(url);
  tokensByUrl.delete(key);
  tokensByUrl.set(key, token);
  const [oldest] = tokensByUrl.keys();
  if (oldest && tokensByUrl.size > FILE_URL_TOKEN_MAX) tokensByUrl.delete(oldest);
}

/**
 * Answers the address with its token. A transfer must call this once and keep the answer: while a long transfer runs,
 * the tokens of newer files can push its own out of the registry.
 */
export function authorizeFileUrl(url: string): AuthorizedFileUrl {
  const resolved = resolveFileUrl(url);
  const token = tokensByUrl.get(resolved);
  return { url: resolved, headers: token ? { Authorization: `Bearer ${token}` } : {} };
}
