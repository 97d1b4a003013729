/*
 * Opens or closes the board editor when its button is clicked, provided that the open chat is a
 * board on which the user may write.
 */
import type { ButtonActions } from "../../core/dom/action-clicks";
import type { Store } from "../../core/store";
import { onOwnBoard } from "./own-board";

interface EditorToggleOptions {
  store: Store;
  scheduleBoardEditorPreview: () => void;
  scheduleFocusComposer: () => void;
}

/** The button that turns the composer into the board editor and back. */
export function createBoardEditorToggleFeature({ store, ...effects }: EditorToggleOptions): ButtonActions {
  function toggleEditor(): void {
    store.set({ boardComposerOpen: !store.get().boardComposerOpen });
    // Comes after the flag is set, because the preview draws nothing while the board composer is
    // closed.
    effects.scheduleBoardEditorPreview();
    effects.scheduleFocusComposer();
  }

  return { "board-editor-toggle": () => onOwnBoard(store, toggleEditor) };
}
