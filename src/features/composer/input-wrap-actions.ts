import type { ButtonActions } from "../../core/dom/action-clicks";

interface InputWrapOptions {
  cancelEditing: () => void;
  clearComposerHelper: () => void;
  openComposerHelperMenu: (x: number, y: number) => void;
}

/** The buttons of the bars above the composer: the edit, and the message being answered or forwarded. */
export function createComposerInputWrapActions(options: InputWrapOptions): ButtonActions {
  return {
    "composer-edit-cancel": () => options.cancelEditing(),
    "composer-helper-cancel": () => options.clearComposerHelper(),
    "composer-helper-menu": (button) => {
      const { right, bottom } = button.getBoundingClientRect();
      options.openComposerHelperMenu(right, bottom);
    },
  };
}
