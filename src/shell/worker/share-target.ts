/** Takes what the system's share sheet posts and holds it until the page that it opens is ready. */
import { readSharePayload, SHARE_QUEUE_LIMIT } from "../../core/platform/service-worker/payloads";
import type { SharePayload } from "../../core/platform/service-worker/protocol";
import { findWindows, orNull, postToPage, scope } from "./scope";

const SHARE_FALLBACK_ID = "__broadcast__";

const queues = new Map<string, SharePayload[]>();

function normalizeSharePayload(form: FormData): SharePayload | null {
  const texts = { title: form.get("title"), text: form.get("text"), url: form.get("url") };
  return readSharePayload({ ...texts, files: form.getAll("files") });
}

function enqueueShare(clientId: string, payload: SharePayload): void {
  const key = clientId || SHARE_FALLBACK_ID;
  queues.set(key, [...(queues.get(key) ?? []), payload].slice(-SHARE_QUEUE_LIMIT));
}

function postShareToClient(client: Client, payloads: readonly SharePayload[]): void {
  for (const payload of payloads) postToPage(client, { type: "PWA_SHARE", payload });
}

export function flushShareQueue(client: Client): void {
  for (const key of [client.id, SHARE_FALLBACK_ID]) {
    postShareToClient(client, queues.get(key) ?? []);
    queues.delete(key);
  }
}

/** A form on any website can post here. The share sheet names no site, so a hidden referrer has to pass. */
function comesFromAnotherSite({ referrer, headers }: Request): boolean {
  return [referrer, headers.get("Origin") ?? ""].some(
    (source) => /^https?:/i.test(source) && new URL(source).origin !== scope.location.origin,
  );
}

async function takeShare({ request, resultingClientId }: FetchEvent): Promise<void> {
  if (comesFromAnotherSite(request)) return;
  const payload = normalizeSharePayload(await request.formData());
  if (!payload) return;
  enqueueShare(resultingClientId, payload);
  // Not `clients.get`: it would wait for the very window that is waiting for this answer.
  for (const client of await findWindows()) {
    if (!resultingClientId || client.id === resultingClientId) flushShareQueue(client);
  }
}

export async function handleShareFetch(event: FetchEvent): Promise<Response> {
  await orNull(takeShare(event));
  return Response.redirect(new URL("./", scope.location.href), 303);
}
