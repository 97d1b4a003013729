import type { IncomingMessage, ServerResponse } from "node:http";
import { Server as UploadServer } from "@tus/server";
import { sha256 } from "../data/secrets";
import type { Hub } from "../socket/hub";
import { serveDownload } from "./downloads";
import { serveSite } from "./static-site";

// Under `npm run dev` the page comes from another port. The tokens guard these paths, not the origin.
const CROSS_ORIGIN_HEADERS = {
  "Access-Control-Allow-Origin": "*",
  "Access-Control-Allow-Methods": "GET, HEAD, PATCH",
  "Access-Control-Allow-Headers":
    "Authorization, Cache-Control, Content-Type, If-Range, Range, Tus-Resumable, Upload-Offset",
  "Access-Control-Expose-Headers": "Content-Range, ETag, Retry-After, Upload-Offset",
};

const DIAGNOSTICS_PATHS = new Set(["/debug/client/report", "/debug/client/event"]);

function finish(response: ServerResponse, status: number): void {
  response.writeHead(status).end();
}

export function createRoutes(hub: Hub) {
  const uploads = new UploadServer({ path: "/uploads", datastore: hub.shelf.store });

  async function serveTransfer(path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    for (const [name, value] of Object.entries(CROSS_ORIGIN_HEADERS)) response.setHeader(name, value);
    if (request.method === "OPTIONS") return finish(response, 204);
    const grant = hub.grants.get(path);
    // Digests are compared, so that the time taken says nothing about the token.
    const presented = sha256(request.headers.authorization ?? "");
    if (!grant || presented !== sha256(`Bearer ${grant.token}`)) return finish(response, 401);
    if (grant.purpose !== "upload") {
      return request.method === "GET" ? serveDownload(hub.shelf, grant, response) : finish(response, 405);
    }
    if (request.method !== "HEAD" && request.method !== "PATCH") return finish(response, 405);
    // The upload server takes whatever follows the last slash for the file's id, also in a query.
    request.url = path;
    await uploads.handle(request, response);
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    // In an address of another scheme, a backslash stays as it is, and on Windows it leads out of the site's folder.
    if (!request.url?.startsWith("/")) return finish(response, 400);
    const url = new URL(request.url, "http://localhost");
    if (/^\/(files|uploads)\//.test(url.pathname)) return serveTransfer(url.pathname, request, response);
    if (request.method === "GET" || request.method === "HEAD") return serveSite(hub.siteDir, url, response);
    if (request.method !== "POST" || !DIAGNOSTICS_PATHS.has(url.pathname)) return finish(response, 405);
    request.resume();
    response.writeHead(200, { "Content-Type": "application/json" }).end("{}");
  };
}
