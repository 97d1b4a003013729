import { setNotifyInAppEnabled, setNotifySoundEnabled } from "../../core/platform/notify-preferences";
import type { Store } from "../../core/store";

interface NotifyActionsOptions {
  store: Store;
  enablePush: () => Promise<unknown>;
  disablePush: () => Promise<unknown>;
  syncNotifyPrefsToServiceWorker: () => void;
  forcePwaUpdate: () => void;
}

/** What the notification switches of the settings do. */
export function createNotifyActionsFeature({ store, ...installedApp }: NotifyActionsOptions) {
  function setInApp(enabled: boolean): void {
    setNotifyInAppEnabled(enabled);
    store.set({
      notifyInAppEnabled: enabled,
      status: `Уведомления в приложении: ${enabled ? "включены" : "выключены"}`,
    });
  }

  function setSound(enabled: boolean): void {
    setNotifySoundEnabled(enabled);
    store.set({ notifySoundEnabled: enabled, status: `Звук уведомлений: ${enabled ? "включен" : "выключен"}` });
    installedApp.syncNotifyPrefsToServiceWorker();
  }

  return {
    onPushEnable: (): void => void installedApp.enablePush(),
    onPushDisable: (): void => void installedApp.disablePush(),
    onNotifyInAppEnable: () => setInApp(true),
    onNotifyInAppDisable: () => setInApp(false),
    onNotifySoundEnable: () => setSound(true),
    onNotifySoundDisable: () => setSound(false),
    onForcePwaUpdate: () => installedApp.forcePwaUpdate(),
  };
}
