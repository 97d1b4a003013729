/** The lazily loaded half of the installed app: share intake, notifications, push and the install invitation. */
import { createPwaNotifyFeature, type PwaNotifyOptions } from "../push/notify-feature";
import { createPwaPushFeature, type PwaPushOptions } from "../push/push-feature";
import { createPwaInstallPromptFeature, type PwaInstallPromptOptions } from "./install-prompt";
import type { InstallPromptEvent } from "./install-prompt-event";
import { createPwaShareFeature, type PwaShareOptions } from "./share-intake";

/**
 * One object serves all four features, so an option that several of them name must satisfy each of
 * their types.
 */
export type PwaFeaturesOptions = PwaShareOptions & PwaNotifyOptions & PwaPushOptions & PwaInstallPromptOptions;

export function installPwaFeatures(options: PwaFeaturesOptions, earlyInstallPrompt: InstallPromptEvent | null) {
  const share = createPwaShareFeature(options);
  // Listening starts before the other features are created, so a share announced from here on
  // finds its receiver.
  share.installEventListeners();
  const notify = createPwaNotifyFeature(options);
  notify.installEventListeners();
  const push = createPwaPushFeature(options);
  push.installAutoSync();
  // Not awaited: the install prompt below is set up without waiting for the outcome.
  void push.syncExistingPushSubscription();
  // An offer that came before this code was loaded is not repeated by the browser for late
  // listeners, so it is handed over here.
  createPwaInstallPromptFeature(options).installEventListeners(earlyInstallPrompt);
  return { share, notify, push };
}
