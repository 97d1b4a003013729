import { keepClick } from "../../core/platform/service-worker/kept-click";
import { asPushDeepLink } from "../../core/platform/service-worker/payloads";
import { PUSH_LINK_PARAMS } from "../../core/platform/service-worker/protocol";
import { asFlag, asRawText, asRecord, isRecord, type UnknownRecord } from "../../core/readers";
import { loadNotifyPrefs } from "./notify-prefs";
import { flushOutboxQueue } from "./outbox/flush";
import { findWindows, orNull, postToPage, scope } from "./scope";

const DEFAULT_TITLE = "Новое сообщение";
const ICON_URL = "./icons/icon-192.png";

function readPushPayload(data: PushMessageData | null): unknown {
  try {
    return data?.json();
  } catch {
    const body = data?.text();
    return body ? { body } : null;
  }
}

function isSilentPush(payload: UnknownRecord): boolean {
  const data = asRecord(payload.data);
  return asFlag(payload.silent) || asFlag(data.silent) || data.event === "sync";
}

async function showNotification({ title, body, tag, data }: UnknownRecord): Promise<void> {
  const { silent } = await loadNotifyPrefs();
  const options = {
    body: asRawText(body),
    tag: asRawText(tag),
    // Otherwise only a chat's first message is announced while its notification lies in the list. It needs a tag.
    renotify: asRawText(tag) !== "",
    data: data ?? null,
    icon: ICON_URL,
    badge: ICON_URL,
    ...(silent && { silent }),
  };
  await scope.registration.showNotification(asRawText(title) || DEFAULT_TITLE, options);
}

export async function handlePush(data: PushMessageData | null): Promise<void> {
  const payload = readPushPayload(data);
  if (!isRecord(payload)) return;
  if (!isSilentPush(payload)) await orNull(showNotification(payload));
  await flushOutboxQueue();
}

function deepLinkUrl(data: unknown): string {
  const link = asPushDeepLink(data);
  if (!link) return "./";
  const query = new URLSearchParams();
  if (link.room) query.set(PUSH_LINK_PARAMS.room, link.room);
  if (link.from) query.set(PUSH_LINK_PARAMS.from, link.from);
  return `./?${query}`;
}

/** Only the window that comes forward shows the chat: in the others the user may have begun something else. */
export async function handleNotificationClick(notification: Pick<Notification, "data" | "close">): Promise<void> {
  // The page can get a click twice, as a message and as the kept one. It tells by the time that they are the same.
  const payload = { ...asRecord(notification.data), clickedAt: Date.now() };
  notification.close();
  const keeping = orNull(keepClick(payload));
  const [latest] = await findWindows();
  const isForward = latest && (await orNull(latest.focus()));
  if (isForward) postToPage(latest, { type: "PWA_NOTIFICATION_CLICK", payload });
  else await orNull(scope.clients.openWindow(deepLinkUrl(payload)));
  await keeping;
}
