import { createLocalState } from "../../persistence/local-state/local-state";
import type { AppContext } from "../app-context";
import { createAvatarLoader } from "./avatar-loader";

/** What the device keeps for the user: drafts, lists and avatars, and the messages that wait to be sent. */
export function wireLocalState({ store, send, reportIncident, features }: AppContext) {
  const { delivery, savers, outboxFeature, hydration, onStorageChange } = createLocalState({
    store,
    send,
    reportIncident,
    keepWhileHidden: (isNeeded) => features.gateway.keepWhileHidden("texts", isNeeded),
    catchUp: features.historyFeature.catchUp,
    getComposerText: features.composerInputStateFeature.getComposerText,
    setComposerText: features.composerInputStateFeature.setComposerText,
  });
  window.addEventListener("storage", ({ key }) => onStorageChange(key));
  const avatarFeature = createAvatarLoader({ store, send });
  return { delivery, savers, outboxFeature, userLocalStateHydrationFeature: hydration, avatarFeature };
}
