/** The notification switches of this device. A key exists only while its switch differs from the default. */
import { deviceStorage } from "./storage";

const IN_APP_KEY = "tolvira_notify_inapp";
const SOUND_KEY = "tolvira_notify_sound";
const PUSH_OPT_OUT_KEY = "tolvira_pwa_push_opt_out";

export function loadNotifyInAppEnabled(): boolean {
  return deviceStorage.get(IN_APP_KEY) !== "0";
}

export function setNotifyInAppEnabled(enabled: boolean): void {
  storeOverride(IN_APP_KEY, enabled ? null : "0");
}

export function loadNotifySoundEnabled(): boolean {
  return deviceStorage.get(SOUND_KEY) !== "0";
}

export function setNotifySoundEnabled(enabled: boolean): void {
  storeOverride(SOUND_KEY, enabled ? null : "0");
}

export function isPushOptedOut(): boolean {
  return deviceStorage.get(PUSH_OPT_OUT_KEY) === "1";
}

/** The switches, as the state names them. */
export function loadNotifySwitches() {
  return {
    pwaPushOptOut: isPushOptedOut(),
    notifyInAppEnabled: loadNotifyInAppEnabled(),
    notifySoundEnabled: loadNotifySoundEnabled(),
  };
}

/** Calls back when another tab has changed a switch. */
export function onSwitchedElsewhere(onChange: (switches: ReturnType<typeof loadNotifySwitches>) => void): void {
  window.addEventListener("storage", ({ key }) => {
    if (key === IN_APP_KEY || key === SOUND_KEY || key === PUSH_OPT_OUT_KEY) onChange(loadNotifySwitches());
  });
}

export function setPushOptOut(optedOut: boolean): void {
  storeOverride(PUSH_OPT_OUT_KEY, optedOut ? "1" : null);
}

function storeOverride(key: string, value: string | null): void {
  if (value === null) deviceStorage.remove(key);
  else deviceStorage.set(key, value);
}
