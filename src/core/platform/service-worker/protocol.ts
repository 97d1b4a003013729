/** Everything the page and the service worker agree on. Both import this, so it touches neither's globals. */
import type { OutboxMap } from "../../model/composer";

export const CACHE_PREFIX = "tolvira-web-cache-";
export const OUTBOX_SYNC_TAG = "tolvira-outbox-sync";
/** Followed by the encoded file id and the query `sid`, `name`, `size` and `mime`. */
export const STREAM_PATH = "/__tolvira_stream__/files/";
/** The query parameters by which a clicked notification names its chat to a new window. */
export const PUSH_LINK_PARAMS = { room: "push_room", from: "push_from" } as const;

export interface NotifyPrefs {
  silent: boolean;
}

export interface SharePayload {
  files: File[];
  title: string;
  text: string;
  url: string;
}

/** How a stream ended: read to its end, called off by its reader, or lost with the worker that the browser stopped. */
export const STREAM_OUTCOMES = ["read", "cancelled", "lost"] as const;
export type StreamOutcome = (typeof STREAM_OUTCOMES)[number];

export type MessageToWorker =
  | { type: "SKIP_WAITING" }
  | { type: "GET_BUILD_ID" }
  | { type: "PWA_OUTBOX_SYNC"; userId: string; outbox: OutboxMap }
  /** Sent with a port, on which the worker answers `{ outbox }`. */
  | { type: "PWA_OUTBOX_REQUEST"; userId: string }
  | { type: "PWA_OUTBOX_CLEAR"; userId: string }
  | { type: "PWA_NOTIFY_PREFS"; prefs: NotifyPrefs }
  /** An empty chunk keeps the browser from stopping the worker. */
  | { type: "PWA_STREAM_CHUNK"; streamId: string; chunk: Uint8Array | ArrayBuffer }
  | { type: "PWA_STREAM_END"; streamId: string }
  | { type: "PWA_STREAM_ERROR"; streamId: string; error: string }
  | { type: "PWA_SHARE_READY" };

export type MessageToPage =
  | { type: "BUILD_ID"; buildId: string }
  | { type: "PWA_SHARE"; payload: SharePayload }
  | { type: "PWA_STREAM_READY"; streamId: string; fileId: string }
  | { type: "PWA_STREAM_CLOSED"; streamId: string; outcome: StreamOutcome }
  | { type: "PWA_NOTIFICATION_CLICK"; payload: unknown };
