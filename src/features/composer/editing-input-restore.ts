import type { Store } from "../../core/store";

interface EditingInputRestoreOptions {
  store: Store;
  input: HTMLTextAreaElement;
  autosizeInput: (input: HTMLTextAreaElement) => void;
  scheduleBoardEditorPreview: () => void;
}

/** When an edit ends, saved or cancelled, the composer gets back the text that the state holds for it. */
export function installEditingInputRestore({
  store,
  input,
  autosizeInput,
  scheduleBoardEditorPreview,
}: EditingInputRestoreOptions): void {
  let wasEditing = store.get().editing !== null;

  store.subscribe(() => {
    const state = store.get();
    const ended = wasEditing && state.editing === null;
    wasEditing = state.editing !== null;
    if (!ended) return;
    // Assigning even the same text would move the caret.
    if (input.value !== state.input) input.value = state.input;
    autosizeInput(input);
    scheduleBoardEditorPreview();
  });
}
