import type { ShowToast } from "./appearance/toast-feature";
import type { AppState } from "./model/app-state";
import { isSignedInAndConnected } from "./model/state/account/online";
import type { Store } from "./store";

/** A refusal changes nothing but the status line. So a request that has had no effect by then counts as refused. */
const ANSWER_WAIT_MS = 10_000;
const RETRY = { id: "retry", label: "Повторить" };

interface OutcomeServices {
  store: Store;
  showToast: ShowToast;
}

interface Request {
  isDone: (state: AppState) => boolean;
  onDone?: () => void;
  retry: () => void;
}

/**
 * Call it right after sending a request. Runs `onDone` once the state shows that the server has done what it was asked,
 * or tells the user that the connection was lost first, and offers to try again.
 */
export function reportOutcome({ store, showToast }: OutcomeServices, { isDone, onDone, retry }: Request): void {
  // While the session is being resumed, the request still waits here and cannot be lost.
  let mayBeLost = isSignedInAndConnected(store.get());
  const stop = store.subscribe(() => {
    const isOnline = isSignedInAndConnected(store.get());
    const isLost = mayBeLost && !isOnline;
    mayBeLost = isOnline;
    if (!isLost && !isDone(store.get())) return;
    stop();
    if (isLost)
      showToast("Не выполнено: соединение прервалось", { kind: "warn", actions: [{ ...RETRY, onClick: retry }] });
    else onDone?.();
  });
  setTimeout(stop, ANSWER_WAIT_MS);
}
