import type { AppState } from "../core/model/app-state";
import type { Store } from "../core/store";

function isHeaderUncovered({ authed, modal }: AppState): boolean {
  return authed && modal === null;
}

/**
 * For news that the user did not ask for. Toasts appear in the header, and behind the sign-in page or a dialog they
 * would run out unseen. So the latest news waits until the header is uncovered.
 */
export function createUnaskedNews(store: Store) {
  let waiting: (() => void) | null = null;

  function tellWaiting(): void {
    const tell = waiting;
    waiting = null;
    tell?.();
  }

  return function tellWhenSeen(tell: () => void): void {
    const isFirst = waiting === null;
    waiting = tell;
    if (isHeaderUncovered(store.get())) tellWaiting();
    else if (isFirst) store.once(isHeaderUncovered, tellWaiting);
  };
}
