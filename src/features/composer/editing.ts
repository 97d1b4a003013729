import { getSelectedChatKeyAllowingMenu } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import type { ComposerInputStateFeature } from "./composer-input";

interface EditingOptions {
  store: Store;
  composerInputStateFeature: ComposerInputStateFeature;
  scheduleFocusComposer: () => void;
}

/** While a sent message is being edited it takes the composer's place; the unsent text waits in `prevDraft`. */
export function createEditingFeature({ store, composerInputStateFeature, scheduleFocusComposer }: EditingOptions) {
  function beginEditingMessage(key: string, id: number, text: string): void {
    if (!key || id <= 0) return;
    composerInputStateFeature.commitInputUpdate();
    const { editing } = store.get();
    const prevDraft = editing?.key === key ? editing.prevDraft : composerInputStateFeature.getComposerText();
    composerInputStateFeature.setComposerText(text);
    store.set({ editing: { key, id, prevDraft }, input: text, replyDraft: null, forwardDraft: null });
    scheduleFocusComposer();
  }

  function cancelEditing(): void {
    const { editing } = store.get();
    if (!editing) return;
    const text = editing.key === getSelectedChatKeyAllowingMenu(store.get()) ? editing.prevDraft : "";
    composerInputStateFeature.setComposerText(text);
    store.set({ editing: null, input: text });
    scheduleFocusComposer();
  }

  return { beginEditingMessage, cancelEditing };
}

export type EditingFeature = ReturnType<typeof createEditingFeature>;
