import type { ChatMessage } from "../../core/model/message";
import { getPostingRefusal } from "../../core/model/state/account/posting-rights";
import { buildHelperDraft } from "../../core/model/state/helper-draft";
import type { Store } from "../../core/store";

export interface ReplyStartOptions {
  store: Store;
  scheduleFocusComposer: () => void;
}

/** Puts the message above the composer, to be answered. False during an edit, and where there can be no answer. */
export function startReply(
  { store, scheduleFocusComposer }: ReplyStartOptions,
  { key, message }: { key: string; message: ChatMessage },
): boolean {
  const { editing, selected } = store.get();
  if (editing || (selected && getPostingRefusal(store.get(), selected))) return false;
  const replyDraft = buildHelperDraft(key, message);
  if (!replyDraft) return false;
  store.set({ replyDraft, forwardDraft: null });
  scheduleFocusComposer();
  return true;
}
