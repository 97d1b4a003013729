import { lazyModule } from "../../core/async/lazy-module";
import type { TabNotifier } from "../../core/model/tab-notifier";
import { getPageId } from "../../core/platform/identity/client-ids";
import { isPageHidden } from "../../core/platform/tab-probes";

const notifier = lazyModule(async () => (await import("./tab-notifier")).startTabNotifier(getPageId()));

/** Until the tabs can agree, the focused one acts alone and marks nothing. */
const LOCAL_RULES: TabNotifier = {
  getSnapshot: () => ({ anyVisible: !isPageHidden(), anyFocused: document.hasFocus(), leader: false }),
  shouldShowToast: (key) => key.trim() !== "" && !isPageHidden() && document.hasFocus(),
  shouldPlaySound: (key) => key.trim() !== "" && document.hasFocus(),
  shouldShowSystemNotification: () => false,
};

const current = () => notifier.peek() ?? LOCAL_RULES;

const facade: TabNotifier & { install(): void } = {
  install: notifier.keepTrying,
  getSnapshot: () => current().getSnapshot(),
  shouldShowToast: (key, windowMs) => current().shouldShowToast(key, windowMs),
  shouldPlaySound: (key, windowMs) => current().shouldPlaySound(key, windowMs),
  shouldShowSystemNotification: (key, windowMs) => current().shouldShowSystemNotification(key, windowMs),
};

/** The page's one notifier. It can be asked at once; its code loads on `install`. */
export function getLazyTabNotifier() {
  return facade;
}
