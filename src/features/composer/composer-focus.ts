import { focusElement } from "../../core/dom/focus";
import { isMainPageWithoutModal } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";

type Wait = (retry: () => void) => void;

/** The render that shows or enables the composer may still be ahead; these are the moments to try again. */
const RETRY_WAITS: readonly Wait[] = [
  (retry) => queueMicrotask(retry),
  (retry) => requestAnimationFrame(retry),
  (retry) => setTimeout(retry, 0),
];

export function createComposerFocus({ store, input }: { store: Store; input: HTMLTextAreaElement }) {
  function tryFocus(): boolean {
    if (!isMainPageWithoutModal(store.get()) || input.disabled) return false;
    focusElement(input);
    input.setSelectionRange(input.value.length, input.value.length);
    return document.activeElement === input;
  }

  function focusWithRetries([wait, ...later]: readonly Wait[]): void {
    if (!tryFocus()) wait?.(() => focusWithRetries(later));
  }

  /** Focuses the composer with the caret after its text. */
  return { scheduleFocusComposer: () => focusWithRetries(RETRY_WAITS) };
}

export type ComposerFocus = ReturnType<typeof createComposerFocus>;
