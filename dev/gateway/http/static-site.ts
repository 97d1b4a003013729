import { readFile } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { extname, join } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";

const CONTENT_TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".webmanifest": "application/manifest+json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
};

const compress = promisify(gzip);

/** The URL parser has resolved every ".." of the path, and it is never decoded, so it cannot leave the folder. */
export async function serveSite(siteDir: string, { pathname }: URL, response: ServerResponse): Promise<void> {
  const path = pathname === "/" ? "/index.html" : pathname;
  // No fallback to the index page: the worker would cache it in place of a missing script.
  const body = await readFile(join(siteDir, path)).catch(() => null);
  if (!body) {
    response.writeHead(404).end();
    return;
  }
  const type = CONTENT_TYPES[extname(path)] ?? "application/octet-stream";
  response.setHeader("Content-Type", type);
  // Only the bundler's files carry a hash of their content in their names.
  response.setHeader("Cache-Control", path.startsWith("/assets/") ? "public, max-age=31536000, immutable" : "no-cache");
  response.setHeader("Vary", "Accept-Encoding");
  const zipped = type.startsWith("text/") && response.req.headers["accept-encoding"]?.includes("gzip");
  if (zipped) response.setHeader("Content-Encoding", "gzip");
  response.end(zipped ? await compress(body) : body);
}
