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
    const status = enabled ? "Уведомления в приложении: включены" : "Уведомления в приложении: выключены";
    store.set({ notifyInAppEnabled: enabled, status });
  }

  function setSound(enabled: boolean): void {
    setNotifySoundEnabled(enabled);
    const status = enabled ? "Звук уведомлений: включен" : "Звук уведомлений: выключен";
    store.set({ notifySoundEnabled: enabled, status });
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
