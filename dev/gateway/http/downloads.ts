/*
 * Streams a stored file or its thumbnail for a grant that the caller has already checked. The size
 * on disk and the client's headers decide between the whole file, one range and a refusal, before
 * the headers go out and the bytes follow.
 */
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { type FileShelf, THUMB_MIME } from "../data/file-shelf";
import type { Grant } from "../socket/hub";

/** The range asked for, unless the client's validator shows that its first bytes are of another file. */
function requestedRange({ headers }: IncomingMessage, etag: string, size: number) {
  // Only one range with a start is understood. Forms such as "bytes=-500" do not match, and the
  // whole file is sent.
  const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? "") ?? [];
  if (!start || (headers["if-range"] ?? etag) !== etag) return null;
  // For 1000 bytes, "bytes=900-" becomes 900 to 999, while "bytes=1000-" starts past its end and
  // gets 416.
  return { start: Number(start), end: Math.min(end ? Number(end) : size, size - 1) };
}

export async function serveDownload(shelf: FileShelf, { file, purpose }: Grant, response: ServerResponse) {
  const isThumbnail = purpose === "thumbnail";
  const path = isThumbnail ? shelf.thumbPathOf(file) : shelf.pathOf(file);
  const { size } = await stat(path);
  const etag = `"${purpose}-${file.sha256}"`;
  const range = requestedRange(response.req, etag, size);
  if (range && range.start > range.end) {
    response.writeHead(416, { "Content-Range": `bytes */${size}` }).end();
    return;
  }
  // The type is the sender's text; only a well-formed one may become a header.
  const mime = /^[\w.+-]+\/[\w.+-]+/.exec(file.mime ?? "")?.[0] ?? "application/octet-stream";
  response.writeHead(range ? 206 : 200, {
    "Content-Type": isThumbnail ? THUMB_MIME : mime,
    "Content-Length": range ? range.end - range.start + 1 : size,
    "Cache-Control": "private, no-store",
    "Accept-Ranges": "bytes",
    ETag: etag,
    ...(range && { "Content-Range": `bytes ${range.start}-${range.end}/${size}` }),
  });
  // Both ends are inclusive here, as in the header.
  await pipeline(createReadStream(path, range ?? {}), response);
}
