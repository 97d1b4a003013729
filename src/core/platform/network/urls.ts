import { asText } from "../../readers";

export function parseUrl(text: string, base?: string): URL | null {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
}

const LONE_SURROGATES = /\p{Surrogate}/gu;

/** A text as one part of an address. Half of a character, which a peer may send, cannot be percent-encoded. */
export function encodeAddressPart(text: string): string {
  return encodeURIComponent(text.replace(LONE_SURROGATES, "\ufffd"));
}

export function stripTrailingSlashes(text: string): string {
  return text.replace(/\/+$/, "");
}

interface SanitizeUrlOptions {
  /** What a relative address is resolved against. */
  base: string;
  /** Schemes with their colon, such as "https:". */
  allowedProtocols: readonly string[];
}

/** Every address that comes from a peer passes through here before it reaches the page. */
export function sanitizeUrl(text: string, { base, allowedProtocols }: SanitizeUrlOptions): string | null {
  const trimmed = text.trim();
  const url = trimmed ? parseUrl(trimmed, base) : null;
  return url && allowedProtocols.includes(url.protocol) ? url.href : null;
}

/** The address of a file or a thumbnail, if it is one that an element may load. */
export function sanitizeMediaUrl(text = ""): string | null {
  return sanitizeUrl(text, { base: location.href, allowedProtocols: ["http:", "https:", "blob:"] });
}

/** An absolute web address that ends in "/" and has no query or fragment; empty for anything else. */
export function normalizeHttpBaseUrl(value: unknown): string {
  // An absent setting is asked for on every redraw, and a failed parse costs an exception.
  const url = value ? parseUrl(asText(value)) : null;
  if (!url || !/^https?:$/.test(url.protocol)) return "";
  url.search = "";
  url.hash = "";
  if (!url.pathname.endsWith("/")) url.pathname += "/";
  return url.href;
}

/** An absolute WebSocket address; empty for anything else. */
export function normalizeWsUrl(value: unknown): string {
  const url = parseUrl(asText(value));
  return url && /^wss?:$/.test(url.protocol) ? url.href : "";
}
