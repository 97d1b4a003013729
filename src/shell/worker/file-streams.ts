/** Responses that a page feeds piece by piece, so that a large file is saved without being held in memory. */
import type { StreamOutcome } from "../../core/platform/service-worker/protocol";
import { asText } from "../../core/readers";
import { MINUTE_MS } from "../../core/units";
import { STREAM_PATH_RE } from "./routing";
import { broadcast } from "./scope";
import { streamHeaders } from "./stream-headers";

const STREAM_TTL_MS = 2 * MINUTE_MS;

interface FileStreamEntry {
  controller: ReadableStreamDefaultController<Uint8Array>;
  /** When the stream was opened or last fed: a long download is not a forgotten one. */
  activeAt: number;
  /** The page has sent the whole file, and the reader has yet to take some of it. */
  isWhole: boolean;
}

/** Only streams that can still be written to: whatever ends one also removes it. */
const streams = new Map<string, FileStreamEntry>();

function readFileId({ pathname }: URL): string {
  try {
    return decodeURIComponent(STREAM_PATH_RE.exec(pathname)?.[1] ?? "");
  } catch {
    return "";
  }
}

function cleanupStreams(): void {
  for (const [streamId, { activeAt }] of streams) {
    if (Date.now() - activeAt > STREAM_TTL_MS) failStream(streamId);
  }
}

/** The page stops its download, or calls the file saved, only when it hears this. */
function tellClosed(streamId: string, outcome: StreamOutcome): Promise<void> {
  return broadcast({ type: "PWA_STREAM_CLOSED", streamId, outcome });
}

async function closeOnceRead(streamId: string): Promise<void> {
  const entry = streams.get(streamId);
  // A stream has room for more bytes only when its reader has taken all that were there.
  if (!entry?.isWhole || (entry.controller.desiredSize ?? 0) <= 0) return;
  entry.controller.close();
  streams.delete(streamId);
  await tellClosed(streamId, "read");
}

function openStream(streamId: string): ReadableStream<Uint8Array> {
  // An earlier reader of the same id would never be fed again.
  failStream(streamId);
  return new ReadableStream({
    start: (controller) => void streams.set(streamId, { controller, activeAt: Date.now(), isWhole: false }),
    pull: () => closeOnceRead(streamId),
    cancel() {
      streams.delete(streamId);
      return tellClosed(streamId, "cancelled");
    },
  });
}

function notifyStreamReady(streamId: string, fileId: string): Promise<void> {
  return broadcast({ type: "PWA_STREAM_READY", streamId, fileId });
}

export async function handleStreamFetch({ request }: Pick<FetchEvent, "request">): Promise<Response> {
  const url = new URL(request.url);
  const fileId = readFileId(url);
  const streamId = asText(url.searchParams.get("sid"));
  if (!fileId) return new Response("bad_request", { status: 400 });
  if (!streamId) return new Response("missing_sid", { status: 400 });
  if (request.headers.has("Range")) return new Response("range_not_supported", { status: 416 });
  cleanupStreams();
  const body = openStream(streamId);
  await notifyStreamReady(streamId, fileId);
  return new Response(body, { headers: streamHeaders(url.searchParams) });
}

function asBytes(chunk: unknown): Uint8Array {
  if (ArrayBuffer.isView(chunk)) return new Uint8Array(chunk.buffer, chunk.byteOffset, chunk.byteLength);
  return chunk instanceof ArrayBuffer ? new Uint8Array(chunk) : new Uint8Array();
}

/** A stream that this worker does not know was opened in an earlier one, which the browser has stopped. */
export async function feedStream(streamId: string, chunk: unknown): Promise<void> {
  const entry = streams.get(streamId);
  if (!entry) return tellClosed(streamId, "lost");
  const bytes = asBytes(chunk);
  // An empty chunk says that the page still waits for the file.
  entry.activeAt = Date.now();
  if (bytes.length > 0) entry.controller.enqueue(bytes);
}

export async function endStream(streamId: string): Promise<void> {
  const entry = streams.get(streamId);
  if (!entry) return tellClosed(streamId, "lost");
  entry.isWhole = true;
  await closeOnceRead(streamId);
}

export function failStream(streamId: string, reason = ""): void {
  streams.get(streamId)?.controller.error(new Error(reason || "stream_error"));
  streams.delete(streamId);
}
