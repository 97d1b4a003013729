import { postToWorker } from "../../../core/platform/service-worker/controller";
import type { MessageToWorker } from "../../../core/platform/service-worker/protocol";
import { dispatchPwaEvent } from "../../../core/platform/service-worker/window-events";

/** Firefox stops a worker that has heard nothing for 30 seconds, and cuts off the responses that it streams. */
const KEEP_AWAKE_MS = 10_000;
/**
 * A download manager needs less to call off the browser's download. It then fetches the address itself, and gets nothing:
 * only the page can feed its stream.
 */
const TAKEOVER_MS = 1000;

function controllingWorker(): ServiceWorker | null {
  return navigator.serviceWorker?.controller ?? null;
}

export function canStreamFiles(): boolean {
  return controllingWorker() !== null && typeof ReadableStream === "function";
}

/** The page's end of a response that the service worker streams to the browser. */
export function openFileStream(streamId: string, saves: boolean) {
  // The worker is looked up once. A new release can replace the page's worker during the download, and the new worker
  // knows nothing of this stream. The old one is "redundant" once the browser has ended it, and hears nothing any more.
  const worker = controllingWorker();
  const post = (message: MessageToWorker, transfer?: Transferable[]) =>
    worker?.state !== "redundant" && postToWorker(worker, message, transfer);

  /** Takes the bytes away from the caller, and answers whether they have left the page. */
  function write(bytes: Uint8Array<ArrayBuffer>): boolean {
    // Handing a buffer to the worker empties it here. If these bytes are only a part of a larger buffer, they are
    // copied first, so that the rest of the buffer survives.
    const chunk = bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
    const message = { type: "PWA_STREAM_CHUNK", streamId, chunk } as const;
    return post(message, [chunk.buffer]) || post(message);
  }

  const postError = (error: string) => post({ type: "PWA_STREAM_ERROR", streamId, error });
  const failWithPage = () => void postError("page_closed");
  const keepAwake = setInterval(() => {
    // A worker that has ended can't tell so itself.
    if (!write(new Uint8Array())) dispatchPwaEvent("tolvira:pwa-stream-closed", { streamId, outcome: "lost" });
  }, KEEP_AWAKE_MS);
  window.addEventListener("pagehide", failWithPage);
  const openedAt = Date.now();
  let hasRefocused = false;
  window.addEventListener("focus", () => (hasRefocused = true), { once: true });

  /** The worker has closed the stream. */
  function release(): void {
    clearInterval(keepAwake);
    window.removeEventListener("pagehide", failWithPage);
  }

  function fail(error: string): void {
    postError(error);
    release();
  }

  /**
   * Whether a download manager has called the stream off. A user who is that quick has closed the browser's question where
   * to save the file, which gives the page its focus back first.
   */
  const wasTakenOver = () => !hasRefocused && Date.now() - openedAt < TAKEOVER_MS;

  return {
    streamId,
    /** The stream ends in a file on the disk, not in the viewer. */
    saves,
    write,
    /** The file is whole. The worker tells when the reader has taken all of it. */
    end: () => post({ type: "PWA_STREAM_END", streamId }),
    fail,
    release,
    wasTakenOver,
  };
}

export type FileStream = ReturnType<typeof openFileStream>;
