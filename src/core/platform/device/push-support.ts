/**
 * Tells whether push can work and is permitted; a missing `Notification` reads as "default".
 */
export function isPushSupported(): boolean {
  return "serviceWorker" in navigator && "PushManager" in window && "Notification" in window;
}

export function getPushPermission(): NotificationPermission {
  try {
    return Notification.permission ?? "default";
  } catch {
    return "default";
  }
}
