/*
 * Checks connection, sign-in, selected chat and open modal in that order, and returns the selected
 * chat when nothing stands in the way. The first obstacle ends the chain, so a later one comes to
 * light only at the next try.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { NO_CONNECTION, requireSignedIn } from "../../core/guards";
import type { ChatTarget } from "../../core/model/chat-target";
import { canAskServer } from "../../core/model/state/account/online";
import type { Store } from "../../core/store";

const REFUSAL_TOAST_MS = 4500;

/** The chat that a note would go to; otherwise the user is told what stands in the way. */
export function resolveRecordingTarget(
  store: Store,
  showToast: ShowToast,
  texts: { signingIn: string; noChat: string },
): ChatTarget | null {
  const state = store.get();
  const { conn, selected, modal } = state;
  const timeoutMs = REFUSAL_TOAST_MS;
  // A state other than "connected" still passes when canAskServer accepts it. A branch that only
  // shows a toast falls through to the null below.
  if (conn !== "connected" && !canAskServer(state)) showToast(NO_CONNECTION, { kind: "warn", timeoutMs });
  else if (!requireSignedIn(store, () => showToast(texts.signingIn))) return null;
  else if (!selected) showToast(texts.noChat, { timeoutMs });
  else if (modal && modal.kind !== "context_menu") showToast("Сначала закройте окно", { timeoutMs });
  else return selected;
  return null;
}
