// The page's end of the responses that the service worker streams to the browser.

import { postToWorker } from "../../../core/platform/service-worker/controller";

function controllingWorker(): ServiceWorker | null {
  return navigator.serviceWorker?.controller ?? null;
}

export function canStreamFiles(): boolean {
  return controllingWorker() !== null && typeof ReadableStream === "function";
}

/** Takes the bytes away from the caller. A view of a larger buffer is copied, or the transfer would empty all of it. */
export function postStreamChunk(streamId: string, bytes: Uint8Array<ArrayBuffer>): boolean {
  const chunk = bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
  const message = { type: "PWA_STREAM_CHUNK", streamId, chunk } as const;
  return postToWorker(controllingWorker(), message, [chunk.buffer]) || postToWorker(controllingWorker(), message);
}

export function postStreamEnd(streamId: string): boolean {
  return postToWorker(controllingWorker(), { type: "PWA_STREAM_END", streamId });
}

export function postStreamError(streamId: string, error: string): boolean {
  return postToWorker(controllingWorker(), { type: "PWA_STREAM_ERROR", streamId, error });
}
