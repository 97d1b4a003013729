import type { Store } from "../../core/store";

/** The bar above the composer that names the message being answered or forwarded. */
export function createComposerHelperDraftFeature({ store }: { store: Store }) {
  function clearComposerHelper(): void {
    const { replyDraft, forwardDraft } = store.get();
    if (replyDraft || forwardDraft) store.set({ replyDraft: null, forwardDraft: null });
  }

  return { clearComposerHelper };
}

export type ComposerHelperDraftFeature = ReturnType<typeof createComposerHelperDraftFeature>;
