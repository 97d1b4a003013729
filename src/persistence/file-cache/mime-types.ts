/*
 * Works out a MIME type from a declared type, a file name or the first bytes of the content. The
 * name lookup answers the octet-stream type when it knows nothing, while sniffing answers null.
 * Callers can therefore test a declared or name-based type with the same check and sniff only when
 * both say nothing.
 */
import { fileExtension } from "../../core/format/files/file-kind";

export const OCTET_STREAM = "application/octet-stream";

/**
 * In a Map, an extension such as "constructor" finds nothing, whereas a plain object would answer
 * with an inherited member.
 */
const TYPES_BY_EXTENSION = new Map(
  Object.entries({
    png: "image/png",
    jpg: "image/jpeg",
    jpeg: "image/jpeg",
    gif: "image/gif",
    webp: "image/webp",
    bmp: "image/bmp",
    ico: "image/x-icon",
    heic: "image/heic",
    heif: "image/heif",
    svg: "image/svg+xml",
    mp4: "video/mp4",
    m4v: "video/mp4",
    mov: "video/quicktime",
    webm: "video/webm",
    ogv: "video/ogg",
    mkv: "video/x-matroska",
    avi: "video/x-msvideo",
    "3gp": "video/3gpp",
    "3g2": "video/3gpp2",
    mp3: "audio/mpeg",
    m4a: "audio/mp4",
    aac: "audio/aac",
    wav: "audio/wav",
    ogg: "audio/ogg",
    opus: "audio/opus",
    flac: "audio/flac",
    pdf: "application/pdf",
    txt: "text/plain",
    json: "application/json",
  }),
);

/** How files begin, one character per byte; the first match decides. Each of the "ftyp" rows names container brands. */
const SIGNATURES: readonly (readonly [RegExp | string, string])[] = [
  ["\xff\xd8\xff", "image/jpeg"],
  ["\x89PNG\r\n\x1a\n", "image/png"],
  [/^GIF8[79]a/, "image/gif"],
  [/^RIFF.{4}WEBP/s, "image/webp"],
  [/^.{4}ftyp(heic|heix|hevc|hevx|heim)/s, "image/heic"],
  [/^.{4}ftyp(mif1|msf1|heif)/s, "image/heif"],
  [/^.{4}ftypavi[fs]/s, "image/avif"],
  [/^.{4}ftypqt {2}/s, "video/quicktime"],
  [/^.{4}ftypM4[ABP] /s, "audio/mp4"],
  [/^.{4}ftyp.{4}/s, "video/mp4"],
  ["BM", "image/bmp"],
  ["\x00\x00\x01\x00", "image/x-icon"],
  ["%PDF-", "application/pdf"],
];
/**
 * The longest signatures need 12 bytes, so this covers every row.
 */
const SNIFFED_BYTES = 64;

/** The type without its parameters, in lower case. */
export function normalizeMime(type: string | null): string | null {
  // "Text/Plain; charset=utf-8" becomes "text/plain"; an empty result becomes null.
  return type?.split(";")[0]?.trim().toLowerCase() || null;
}

/** Whether the type says nothing about the content. */
export function isOctetStreamMime(type: string | null): boolean {
  const essence = normalizeMime(type);
  return !essence || essence === OCTET_STREAM || essence === "binary/octet-stream";
}

export function mimeFromFileName(name: string): string {
  return TYPES_BY_EXTENSION.get(fileExtension(name)) ?? OCTET_STREAM;
}

export async function sniffMimeFromBytes(blob: Blob): Promise<string | null> {
  const bytes = await blob
    .slice(0, SNIFFED_BYTES)
    .arrayBuffer()
    .catch(() => new ArrayBuffer(0));
  // Each byte becomes the character with the same code, which the signatures rely on; decoding as
  // UTF-8 would lose bytes such as 0xff.
  const head = String.fromCharCode(...new Uint8Array(bytes));
  // Order matters: an "ftypheic" file must meet its own row before the general "ftyp" row, which
  // would call it video/mp4.
  const match = SIGNATURES.find(([start]) => (typeof start === "string" ? head.startsWith(start) : start.test(head)));
  return match?.[1] ?? null;
}
