import type { AppState } from "../../core/model/app-state";
import { asNumber, asRecord } from "../../core/readers";
import type { Store } from "../../core/store";

interface BrowserBackOptions {
  store: Store;
  /** Closes what lies on top: a dialog, a panel, a page or the chat. */
  stepBack: () => void;
}

/** These take the place of the app, so nothing lies behind them. */
const FULL_SCREENS = ["welcome", "auth", "logout"];

function countSteps({ modal, chatSearchOpen, rightPanel, page, selected }: AppState): number {
  const hasDialog = modal !== null && !FULL_SCREENS.includes(modal.kind);
  return [hasDialog, chatSearchOpen, rightPanel, page !== "main", selected].filter(Boolean).length;
}

/**
 * Makes the browser's Back button, a phone's most used one, go back one step in the app. Otherwise it would leave the
 * page, and with it the session. For each step there is an entry in the tab's history, which Back uses up.
 *
 * An entry stays when its step is undone by other means, such as a dialog's own button, and serves the next step.
 */
export function createBrowserBackFeature({ store, stepBack }: BrowserBackOptions) {
  let entries = entriesOf(history.state);

  function addEntries(): void {
    const steps = countSteps(store.get());
    while (entries < steps) {
      entries += 1;
      history.pushState({ steps: entries }, "");
    }
  }

  function handlePopState({ state }: PopStateEvent): void {
    const wentForward = entriesOf(state) > entries;
    entries = entriesOf(state);
    if (wentForward) return;
    const isAtHome = countSteps(store.get()) === 0;
    if (isAtHome) history.back();
    // A call must not end by accident.
    else if (store.get().modal?.kind !== "call") stepBack();
    addEntries();
  }

  return {
    installEventListeners(): void {
      window.addEventListener("popstate", handlePopState);
      store.subscribe(addEntries);
      addEntries();
    },
  };
}

/** How many of the app's own entries lie behind the one with this state. */
function entriesOf(state: unknown): number {
  return asNumber(asRecord(state).steps) ?? 0;
}
