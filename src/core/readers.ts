// Frames, stored values, bus messages and bridge answers pass through these readers once, at the edge.

export type UnknownRecord = Readonly<Record<string, unknown>>;

export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The record itself, or an empty one, so that its fields can be read without a check. */
export function asRecord(value: unknown): UnknownRecord {
  return isRecord(value) ? value : {};
}

export function asList(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** A text exactly as it came, or a number's digits; anything else is the empty text. */
export function asRawText(value: unknown): string {
  if (typeof value === "string") return value;
  return typeof value === "number" && Number.isFinite(value) ? String(value) : "";
}

/** Like `asRawText`, trimmed. */
export function asText(value: unknown): string {
  return asRawText(value).trim();
}

/** A text exactly as it came, an empty one included; anything else is null. */
export function asTextOrNull(value: unknown): string | null {
  return typeof value === "string" ? value : asRawText(value) || null;
}

/** The non-empty texts of a list, trimmed. */
export function asTextList(value: unknown): string[] {
  return asList(value).map(asText).filter(Boolean);
}

/** A finite number, also when it came as a numeric text; otherwise null. */
export function asNumber(value: unknown): number | null {
  const number = typeof value === "string" && value.trim() ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : null;
}

export function asInteger(value: unknown): number | null {
  const number = asNumber(value);
  return number === null ? null : Math.trunc(number);
}

/** A whole number above zero, such as a server id or a time stamp; otherwise null. */
export function asPositiveInteger(value: unknown): number | null {
  const integer = asInteger(value);
  return integer !== null && integer > 0 ? integer : null;
}

export function asFlag(value: unknown): boolean {
  return Boolean(value);
}

/** The value when it is one of the choices; otherwise null. */
export function asOneOf<const Choice>(value: unknown, choices: readonly Choice[]): Choice | null {
  return choices.find((choice) => choice === value) ?? null;
}

/** The parsed value, or null for a missing or broken text. */
export function parseJson(text: string | null): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
