import type { AppState } from "../../core/model/app-state";
import { isSignInScreen } from "../../core/model/state/dialogs";
import { asNumber, asRecord } from "../../core/readers";
import type { Store } from "../../core/store";

interface BrowserBackOptions {
  store: Store;
  /** Closes what lies on top: a dialog, a panel, a page or the chat. */
  stepBack: () => void;
}

/** The sign-in page is no step, and nothing lies behind it unless a session is held. */
function countSteps({ selfId, modal, chatSearchOpen, rightPanel, page, chatSelection, selected }: AppState): number {
  const steps = selfId ? [chatSearchOpen, rightPanel, page !== "main", chatSelection, selected] : [];
  return [modal && !isSignInScreen(modal), ...steps].filter(Boolean).length;
}

/** How many of the app's own entries lie behind the one with this state. Null for an entry that the app has not made. */
function entriesOf(state: unknown): number | null {
  return asNumber(asRecord(state).steps);
}

/**
 * Makes the browser's Back button, a phone's most used one, go back one step in the app. Otherwise it would leave the
 * page, and with it the session. For each step there is an entry in the tab's history, which Back uses up.
 *
 * An entry stays when its step is undone by other means, such as a dialog's own button, and serves the next step.
 */
export function createBrowserBackFeature({ store, stepBack }: BrowserBackOptions) {
  let entries = entriesOf(history.state) ?? 0;

  function addEntries(): void {
    const steps = countSteps(store.get());
    while (entries < steps) {
      entries += 1;
      history.pushState({ steps: entries }, "");
    }
  }

  function goBack(reached: number): void {
    const isAtHome = countSteps(store.get()) === 0;
    // A call must not end by accident.
    if (!isAtHome && store.get().modal?.kind !== "call") stepBack();

    // Browsers pass over entries that were added without a click or a key, so the used one is taken again, not replaced.
    if (countSteps(store.get()) > reached) history.go(entries - reached);
    else entries = reached;
    if (isAtHome) history.back();
  }

  function handlePopState({ state }: PopStateEvent): void {
    const reached = entriesOf(state);
    if (reached === null) {
      // Another fragment in the address has added an entry, which can serve a step as well.
      entries += 1;
      history.replaceState({ steps: entries }, "");
    } else if (reached < entries) goBack(reached);
    else entries = reached;
  }

  return {
    installEventListeners(): void {
      history.replaceState({ steps: entries }, "");
      window.addEventListener("popstate", handlePopState);
      store.subscribe(addEntries);
      addEntries();
    },
  };
}
