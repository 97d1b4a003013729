/** Whatever the monitor records passes through here, to stay small and to lose its secrets. */

import { parseUrl } from "../../core/platform/network/urls";
import { isRecord, type UnknownRecord } from "../../core/readers";

const SECRET_PARAMS = /^(t|token|sig|signature|auth|authorization|key|pass|password|session|sid|jwt)$/i;
const MAX_PARAM_LENGTH = 80;
const BLOB_PREFIX_LENGTH = 36;
/** The room that a shortened text leaves for its length note. */
const NOTE_LENGTH = 12;
const ADDRESS_FIELD = /(url|src|href|endpoint)$/i;
const ADDRESS_WITH_QUERY = /\b(?:https?|wss?):\/\/[^\s?]+\?\S+/g;
const MAX_DEPTH = 6;

export function truncateText(text: string, limit = 220): string {
  return text.length > limit ? `${text.slice(0, limit - NOTE_LENGTH)}…(${text.length})` : text;
}

export function serializeError(thrown: unknown) {
  const { name, message, stack } = thrown instanceof Error ? thrown : new Error(String(thrown ?? "error"));
  return {
    name: truncateText(name || "Error", 80),
    message: truncateText(message, 300),
    ...(stack && { stack: truncateText(stack, 2400) }),
  };
}

export function resolveAgainstPage(address: string): URL | null {
  return parseUrl(address, location.href);
}

export function redactDebugUrl(text: string): string {
  const address = text.trim();
  if (!address) return "";
  if (address.startsWith("blob:")) return `${address.slice(0, BLOB_PREFIX_LENGTH)}…`;
  if (address.startsWith("data:")) return "data:<redacted>";
  const url = resolveAgainstPage(address);
  // Where the query cannot be read, none of it can be shown.
  if (!url) return truncateText(address.replace(/\?.*/s, ""), 260);
  for (const [name, value] of [...url.searchParams]) {
    if (SECRET_PARAMS.test(name)) url.searchParams.set(name, "<redacted>");
    else if (value.length > MAX_PARAM_LENGTH) url.searchParams.set(name, "<trimmed>");
  }
  return Object.assign(url, { hash: "", username: "", password: "" }).href;
}

/** A copy in which every address is redacted, whether it has a field of its own or stands inside a text. */
export function redactAddresses(value: unknown, field = "", depth = 0): unknown {
  if (typeof value === "string") {
    return ADDRESS_FIELD.test(field) && !/^\w*$/.test(value)
      ? redactDebugUrl(value)
      : value.replace(ADDRESS_WITH_QUERY, redactDebugUrl);
  }
  if (depth > MAX_DEPTH) return null;
  if (Array.isArray(value)) return value.map((item) => redactAddresses(item, field, depth + 1));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, redactAddresses(item, name, depth + 1)]),
  );
}

/** Leaves out the fields that say nothing. */
export function withoutBlanks(fields: UnknownRecord): UnknownRecord {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => (value ?? "") !== ""));
}
