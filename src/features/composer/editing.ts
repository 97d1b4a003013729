import { getSelectedChatKeyAllowingMenu, selectedConversationKey } from "../../core/model/state/selected-chat";
import { protectLiveWork } from "../../core/platform/updates/live-work";
import type { Store } from "../../core/store";
import { applyDraftsLocal } from "../../persistence/stores/delivery-state";
import { setDraft } from "../../persistence/stores/drafts";
import type { ComposerInputStateFeature } from "./composer-input";

interface EditingOptions {
  store: Store;
  composerInputStateFeature: ComposerInputStateFeature;
  scheduleFocusComposer: () => void;
}

/** While a sent message is being edited it takes the composer's place; the unsent text waits in `prevDraft`. */
export function createEditingFeature({ store, composerInputStateFeature, scheduleFocusComposer }: EditingOptions) {
  protectLiveWork(() => {
    const { editing, waitingEdits } = store.get();
    return editing !== null || Object.keys(waitingEdits).length > 0;
  });

  function showEdit(key: string, id: number, text: string): void {
    composerInputStateFeature.commitInputUpdate();
    const { editing } = store.get();
    const prevDraft = editing?.key === key ? editing.prevDraft : composerInputStateFeature.getComposerText();
    composerInputStateFeature.setComposerText(text);
    store.set({ editing: { key, id, prevDraft }, input: text, replyDraft: null, forwardDraft: null });
  }

  function beginEditingMessage(key: string, id: number, text: string): void {
    if (!key || id <= 0) return;
    showEdit(key, id, text);
    scheduleFocusComposer();
  }

  /** The server has refused an edit. It goes on, or its text becomes a draft if the user is busy with something else. */
  function resumeEditing(key: string, id: number, text: string): void {
    const { editing, drafts, modal } = store.get();
    const before = (draft = "") => [text, draft].filter(Boolean).join("\n");
    if (!editing && selectedConversationKey(store.get()) === key) {
      // What a dialog sends to the chat would be taken for the edited text.
      if (modal) composerInputStateFeature.applyComposerInput(before(composerInputStateFeature.getComposerText()));
      else showEdit(key, id, text);
      return;
    }
    const prevDraft = before(drafts[key]);
    store.set((state) => ({
      ...applyDraftsLocal(state, setDraft(drafts, key, prevDraft)),
      editing: editing?.key === key ? { ...editing, prevDraft } : editing,
    }));
  }

  function cancelEditing(): void {
    const { editing } = store.get();
    if (!editing) return;
    const text = editing.key === getSelectedChatKeyAllowingMenu(store.get()) ? editing.prevDraft : "";
    composerInputStateFeature.setComposerText(text);
    store.set({ editing: null, input: text });
    scheduleFocusComposer();
  }

  return { beginEditingMessage, resumeEditing, cancelEditing };
}

export type EditingFeature = ReturnType<typeof createEditingFeature>;
