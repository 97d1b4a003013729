import { formatDisplayLabel } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import { chatAddressForKey } from "../../core/model/chat-target";
import { findRoom } from "../../core/model/state/account/rooms";
import type { TabNotifier } from "../../core/model/tab-notifier";
import { getPushPermission } from "../../core/platform/device/push-support";
import { findRegistration } from "../../core/platform/service-worker/registration";
import { dispatchPwaEvent } from "../../core/platform/service-worker/window-events";
import { type AlertKind, playAlertBeep } from "./alert-beep";
import { getLazyTabNotifier } from "./lazy-tab-notifier";

// Each alert asks the notifier last, after all other conditions. When it answers "yes", the event counts as shown, and
// no other tab will alert.

/** The notification is silent; the sound, if any, is `playAlertSound`'s, with the same key. */
export function showSystemNotification(state: AppState, key: string, title: string, body: string, tag: string): void {
  // A focused tab never shows one, and reading the permission would have it wait for the browser on every message.
  if (!state.notifyInAppEnabled || document.hasFocus()) return;
  raiseSystemNotification(getLazyTabNotifier(), key, { title, body, tag });
}

/** Regardless of the user's switch for message alerts: a call does not wait to be noticed. */
export function raiseSystemNotification(
  notifier: Pick<TabNotifier, "shouldShowSystemNotification">,
  key: string,
  { title, body, tag }: { title: string; body: string; tag: string },
): void {
  if (getPushPermission() !== "granted" || !notifier.shouldShowSystemNotification(key)) return;
  // Like a push, it leads to its chat: who answers must not write to whoever was open.
  const chat = chatAddressForKey(tag.replace("tolvira:", ""));
  const data = { from: chat?.peer, room: chat?.room };
  // Otherwise only a chat's first message is announced while its notification lies in the list.
  const options = { body, tag, renotify: true, silent: true };
  try {
    const notification = new Notification(title, options);
    notification.onclick = () => {
      notification.close();
      window.focus();
      dispatchPwaEvent("tolvira:pwa-notification-click", data);
    };
  } catch {
    // On phones only the service worker can show one. The server may send no push while a hidden page is connected.
    const linked = { ...options, data };
    void findRegistration().then((registration) => registration?.showNotification(title, linked).catch(() => {}));
  }
}

/** An event is `unattended` when the page is hidden or its conversation is not the open one. */
export function playAlertSound(state: AppState, kind: AlertKind, key: string, unattended: boolean): void {
  if (unattended && state.notifySoundEnabled && getLazyTabNotifier().shouldPlaySound(key)) void playAlertBeep(kind);
}

/** How an alert names a user: by display name, else by handle, else by id. */
export function peerDisplayName(state: AppState, userId: string): string {
  const profile = state.profiles[userId];
  return formatDisplayLabel(profile?.display_name, profile?.handle, userId);
}

/** The title of an alert about a room; one that the user's lists do not know counts as a chat. */
export function roomAlertTitle(state: AppState, roomId: string): string {
  const group = findRoom(state, "group", roomId);
  const board = group ? undefined : findRoom(state, "board", roomId);
  return `${board ? "Доска" : "Чат"}: ${(group ?? board)?.name || roomId}`;
}
