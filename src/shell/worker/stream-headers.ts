import { asFileName } from "../../core/bounded-text";
import { asNumber, asText } from "../../core/readers";

const DEFAULT_NAME = "file";
const DEFAULT_TYPE = "application/octet-stream";
const NAME_LIMIT = 180;
const NOT_PRINTABLE_ASCII = /[^ -~]/gu;

function safeHeaderFilename(name: string): string {
  return asFileName(name.replace(/["\\\p{Cc}]/gu, ""), NAME_LIMIT) || DEFAULT_NAME;
}

/**
 * RFC 6266, with the extended parameter of RFC 8187 for a name that is not plain ASCII. So is one with a "%", which some
 * browsers would decode.
 */
function contentDisposition(name: string): string {
  const ascii = name.replace(NOT_PRINTABLE_ASCII, "_").replaceAll("%", "_");
  const plain = `attachment; filename="${ascii}"`;
  if (ascii === name) return plain;
  const encoded = encodeURIComponent(name).replace(/['()*]/g, (char) => `%${char.charCodeAt(0).toString(16)}`);
  return `${plain}; filename*=UTF-8''${encoded}`;
}

/** The sender chose the name and the type, so the answer is always a download and never a page of this origin. */
export function streamHeaders(query: URLSearchParams): Record<string, string> {
  const mime = asText(query.get("mime"));
  const size = asNumber(query.get("size")) ?? 0;
  return {
    "Content-Type": mime && mime.search(NOT_PRINTABLE_ASCII) < 0 ? mime : DEFAULT_TYPE,
    "Content-Disposition": contentDisposition(safeHeaderFilename(query.get("name") ?? "")),
    "Cache-Control": "no-store",
    "X-Content-Type-Options": "nosniff",
    ...(size > 0 && { "Content-Length": String(Math.round(size)) }),
  };
}
