// The page's end of the responses that the service worker streams to the browser.

import { postToWorker } from "../../../core/platform/service-worker/controller";

function controllingWorker(): ServiceWorker | null {
  return navigator.serviceWorker?.controller ?? null;
}

export function canStreamFiles(): boolean {
  return controllingWorker() !== null && typeof ReadableStream === "function";
}

/** A copy is handed over: the bytes may be a view of a larger buffer, and a transfer would empty all of it. */
export function postStreamChunk(streamId: string, bytes: Uint8Array): boolean {
  const chunk = bytes.slice();
  const message = { type: "PWA_STREAM_CHUNK", streamId, chunk } as const;
  return postToWorker(controllingWorker(), message, [chunk.buffer]) || postToWorker(controllingWorker(), message);
}

export function postStreamEnd(streamId: string): boolean {
  return postToWorker(controllingWorker(), { type: "PWA_STREAM_END", streamId });
}

export function postStreamError(streamId: string, error: string): boolean {
  return postToWorker(controllingWorker(), { type: "PWA_STREAM_ERROR", streamId, error });
}
