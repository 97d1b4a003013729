/** Readers for the values that both the worker and the page receive from outside. */
import { asList, asRecord, asText } from "../../readers";
import type { SharePayload } from "./protocol";

/** Both queues of shared content, the worker's and the page's, keep this many of the newest. */
export const SHARE_QUEUE_LIMIT = 8;

/** The chat that a notification is about; at least one of the two ids is not empty. */
export interface PushDeepLink {
  room: string;
  from: string;
}

export function asPushDeepLink(value: unknown): PushDeepLink | null {
  const fields = asRecord(value);
  const link = { room: asText(fields.room), from: asText(fields.from) };
  return link.room || link.from ? link : null;
}

/** Null when nothing was shared. */
export function readSharePayload(value: unknown): SharePayload | null {
  const fields = asRecord(value);
  const files = asList(fields.files).filter((file) => file instanceof File);
  const texts = { title: asText(fields.title), text: asText(fields.text), url: asText(fields.url) };
  return files.length > 0 || Object.values(texts).some(Boolean) ? { files, ...texts } : null;
}
