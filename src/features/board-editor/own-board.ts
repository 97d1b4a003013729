import { requireSignedIn } from "../../core/guards";
import { getPostingRefusal } from "../../core/model/state/account/posting-rights";
import { getSelectedTarget } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";

/** Runs `action` if the open chat is a board on which the user may write; on another's board, says why not. */
export function onOwnBoard(store: Store, action: (boardId: string) => void): void {
  const state = store.get();
  const target = getSelectedTarget(state);
  if (target?.kind !== "board" || !requireSignedIn(store)) return;
  const refusal = getPostingRefusal(state, target);
  if (refusal) store.set({ status: refusal });
  else action(target.id);
}
