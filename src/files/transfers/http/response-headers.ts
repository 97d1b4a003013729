import { clamp } from "../../../core/numbers";
import { asInteger } from "../../../core/readers";

const MAX_RETRY_AFTER_SECONDS = 60;

interface ContentRange {
  start: number;
  end: number;
  /** The size of the whole file, when the server knows it. */
  size: number | null;
}

export function parseContentRange(header: string | null): ContentRange | null {
  const match = /^bytes\s+(?:(\d+)-(\d+)\/(\d+|\*)|\*\/(\d+))$/i.exec(header?.trim() ?? "");
  if (!match) return null;
  const [, first, last, size, sizeAlone] = match;
  if (sizeAlone) return { start: 0, end: -1, size: Number(sizeAlone) };
  const range = { start: Number(first), end: Number(last), size: asInteger(size) };
  return range.end < range.start ? null : range;
}

/** The wait that a busy server is granted, in milliseconds: whole seconds, a minute at most. */
export function parseRetryAfterSeconds(header: string | null): number {
  return clamp(asInteger(header) ?? 0, 0, MAX_RETRY_AFTER_SECONDS) * 1000;
}
