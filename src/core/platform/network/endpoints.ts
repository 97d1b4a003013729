/**
 * Where the servers are. Every endpoint is looked up in the same order: the build's setting, the desktop
 * shell, the native shell with its built-in default, and last the page's own location.
 */
import { getDesktopConfig } from "../shells/desktop-bridge";
import { getNativeConfig, isNativePlatform } from "../shells/native-shell";
import { getBuildEnv, getBuildSetting } from "./build-settings";
import { normalizeHttpBaseUrl, normalizeWsUrl, stripTrailingSlashes } from "./urls";

/** A reserved name: a build that nobody configured can never send a password to a stranger's host. */
export const PRODUCT_DOMAIN = "tolvira.example";
export const DEFAULT_PUBLIC_BASE_URL = `https://${PRODUCT_DOMAIN}/`;
const DEFAULT_GATEWAY_URL = `wss://${PRODUCT_DOMAIN}/ws`;
const DEFAULT_MEET_BASE_URL = `https://meet.${PRODUCT_DOMAIN}`;

const LOCAL_GATEWAY_PORT = 8787;
const STANDARD_PORTS = ["", "80", "443"];

export function getGatewayUrl(): string {
  return (
    getBuildSetting("GATEWAY_URL") || fromShells("gatewayUrl", normalizeWsUrl, DEFAULT_GATEWAY_URL) || gatewayOfPage()
  );
}

/** Ends in "/"; empty on a page that has no web origin and no configuration. */
export function getPublicBaseUrl(): string {
  return (
    normalizeHttpBaseUrl(getBuildSetting("PUBLIC_BASE_URL")) ||
    fromShells("publicBaseUrl", normalizeHttpBaseUrl, DEFAULT_PUBLIC_BASE_URL) ||
    (/^https?:$/.test(location.protocol) ? normalizeHttpBaseUrl(location.origin) : "")
  );
}

/** Has no trailing "/"; empty when no meeting service is known, which switches calls off. */
export function getMeetBaseUrl(): string {
  const usesProductService = getBuildEnv().DEV || [PRODUCT_DOMAIN, `www.${PRODUCT_DOMAIN}`].includes(location.hostname);
  return stripTrailingSlashes(
    getBuildSetting("MEET_URL") ||
      fromShells("meetBaseUrl", normalizeHttpBaseUrl, DEFAULT_MEET_BASE_URL) ||
      (usesProductService ? DEFAULT_MEET_BASE_URL : ""),
  );
}

function fromShells(key: string, normalize: (value: unknown) => string, nativeDefault: string): string {
  const fromDesktop = normalize(getDesktopConfig()[key]);
  if (fromDesktop || !isNativePlatform()) return fromDesktop;
  // The native shell serves the page from a local origin, so its location says nothing about the server.
  return normalize(getNativeConfig()[key]) || nativeDefault;
}

function gatewayOfPage(): string {
  const { protocol, hostname, host, port } = location;
  if (!hostname) return `ws://127.0.0.1:${LOCAL_GATEWAY_PORT}/ws`;
  const scheme = protocol === "https:" ? "wss:" : "ws:";
  const isLocalSetup = getBuildEnv().DEV || !STANDARD_PORTS.includes(port);
  return `${scheme}//${isLocalSetup ? `${hostname}:${LOCAL_GATEWAY_PORT}` : host}/ws`;
}
