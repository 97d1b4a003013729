import type { ChatMessage } from "../../core/model/message";
import { buildHelperDraft } from "../../core/model/state/helper-draft";
import type { Store } from "../../core/store";

export interface ReplyStartOptions {
  store: Store;
  scheduleFocusComposer: () => void;
}

/** Puts the message above the composer, to be answered. False during an edit and for a system line. */
export function startReply(
  { store, scheduleFocusComposer }: ReplyStartOptions,
  { key, message }: { key: string; message: ChatMessage },
): boolean {
  const replyDraft = store.get().editing ? null : buildHelperDraft(key, message);
  if (!replyDraft) return false;
  store.set({ replyDraft, forwardDraft: null });
  scheduleFocusComposer();
  return true;
}
