import type { Store } from "../../core/store";

interface EditingInputRestoreOptions {
  store: Store;
  setComposerText: (text: string) => void;
}

/** When an edit ends, whoever ended it, the composer gets back the text that the state holds for it. */
export function installEditingInputRestore({ store, setComposerText }: EditingInputRestoreOptions): void {
  let wasEditing = store.get().editing !== null;

  store.subscribe(() => {
    const state = store.get();
    const ended = wasEditing && state.editing === null;
    wasEditing = state.editing !== null;
    if (ended) setComposerText(state.input);
  });
}
