import type { AppContext } from "../../app-context";
import { createPwaFeaturesLoader } from "./pwa-features-loader";

/** What only an installed app can do: take shared content, receive pushes, and offer its own installation. */
export function wireInstalledApp({ store, layout, features, send, showToast }: AppContext) {
  const { pwaShareFeature, pwaNotifyFeature, ...pwaFeatures } = createPwaFeaturesLoader({
    store,
    input: layout.input,
    setComposerText: features.composerInputStateFeature.setComposerText,
    showToast,
    wantFileSendModal: (askAgain) => features.openChat.want(askAgain)?.fileSendModalFeature.openFileSendModal ?? null,
    send,
    setPage: features.pageNavigationFeature.setPage,
    selectTarget: features.chatTargetSelectionFeature.selectTarget,
  });
  return { pwaShareFeature, pwaNotifyFeature, pwaFeatures };
}
