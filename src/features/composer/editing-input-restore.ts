import type { Store } from "../../core/store";

interface EditingInputRestoreOptions {
  store: Store;
  setComposerText: (text: string) => void;
}

/** When an edit ends, whoever ended it, the composer gets back the text that the state holds for it. */
export function installEditingInputRestore({ store, setComposerText }: EditingInputRestoreOptions): void {
  store.watch(
    ({ editing }) => [editing],
    ({ editing, input }) => {
      if (editing === null) setComposerText(input);
    },
  );
}
