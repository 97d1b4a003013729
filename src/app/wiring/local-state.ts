/*
 * Creates the local state as one unit and provides its parts under separate names, so that other
 * features can take just the part they need.
 */
import { createLocalState } from "../../persistence/local-state/local-state";
import type { AppContext } from "../app-context";

/** What the device keeps for the user, and the messages that wait in it. */
export function wireLocalState({ store, send, reportIncident, features, provide }: AppContext): void {
  const { sendLedger, savers, outboxFeature, hydration, onStorageChange } = createLocalState({
    store,
    send,
    reportIncident,
    catchUp: features.historyFeature.catchUp,
    setComposerText: features.composerInput.setComposerText,
  });
  provide("sendLedger", sendLedger);
  provide("savers", savers);
  provide("outboxFeature", outboxFeature);
  provide("userLocalStateHydrationFeature", hydration);
  // Browsers fire `storage` in the other documents of the origin and not in the one that wrote, so
  // this hears other tabs. `key` is null after a `clear()`.
  window.addEventListener("storage", ({ key }) => onStorageChange(key));
}
