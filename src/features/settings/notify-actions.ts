/*
 * Carries out the notification switches. The in-app and sound switches save their value on the
 * device and mirror it in the store with a status text, while push and the app update are handed
 * to the injected functions. Only a change of the sound asks for a sync with the service worker.
 */
import { setNotifyInAppEnabled, setNotifySoundEnabled } from "../../core/platform/notify-preferences";
import type { Store } from "../../core/store";
import { requestNotificationPermission } from "../../shell/push/browser-subscription";
import { permissionRefusal } from "../../shell/push/push-texts";

interface NotifyActionsOptions {
  store: Store;
  enablePush: () => Promise<unknown>;
  disablePush: () => Promise<unknown>;
  syncNotifyPrefsToServiceWorker: () => void;
  forcePwaUpdate: () => void;
}

/** What the notification switches of the settings do. */
export function createNotifyActionsFeature({ store, ...installedApp }: NotifyActionsOptions) {
  function setInApp(enabled: boolean, status: string): void {
    setNotifyInAppEnabled(enabled);
    store.set({ notifyInAppEnabled: enabled, status });
  }

  /** Without the browser's permission nothing would be shown. */
  async function enableInApp(): Promise<void> {
    const permission = await requestNotificationPermission();
    const isGranted = permission === "granted";
    store.set({ pwaPushPermission: permission });
    // A refusal is saved as false too, so the switch ends up off even if it was on before, and the
    // status gives the reason.
    setInApp(isGranted, isGranted ? "Уведомления в приложении: включены" : permissionRefusal(permission));
  }

  function setSound(enabled: boolean): void {
    setNotifySoundEnabled(enabled);
    const status = enabled ? "Звук уведомлений: включен" : "Звук уведомлений: выключен";
    store.set({ notifySoundEnabled: enabled, status });
    // Comes last because the callback is given no value: whatever it reads must already be the new
    // setting.
    installedApp.syncNotifyPrefsToServiceWorker();
  }

  return {
    onPushEnable: (): void => void installedApp.enablePush(),
    onPushDisable: (): void => void installedApp.disablePush(),
    onNotifyInAppEnable: enableInApp,
    onNotifyInAppDisable: () => setInApp(false, "Уведомления в приложении: выключены"),
    onNotifySoundEnable: () => setSound(true),
    onNotifySoundDisable: () => setSound(false),
    onForcePwaUpdate: () => installedApp.forcePwaUpdate(),
  };
}
