import { isInputMethodKey } from "../../core/dom/composition";
import { stopEvent } from "../../core/dom/stop-event";
import type { AppState } from "../../core/model/app-state";
import type { SendChat } from "../../core/model/composer";
import { getSelectedTarget } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";

interface ComposerKeydownOptions {
  store: Store;
  input: HTMLTextAreaElement;
  isEmojiPopoverOpen: () => boolean;
  closeEmojiPopover: () => void;
  sendChat: SendChat;
  cancelEditing: () => void;
  clearComposerHelper: () => void;
}

export function isBoardComposerOpen(state: AppState): boolean {
  return state.boardComposerOpen && getSelectedTarget(state)?.kind === "board";
}

/** A post has many lines, so in the board editor a plain Enter starts the next one. */
function isSendKey(event: KeyboardEvent, state: AppState): boolean {
  if (event.key !== "Enter" || event.shiftKey) return false;
  const writingPost = isBoardComposerOpen(state) && !state.editing;
  return !writingPost || event.ctrlKey || event.metaKey;
}

export function createComposerKeydownFeature({ store, input, ...actions }: ComposerKeydownOptions) {
  const closeBoardComposer = () => store.set({ boardComposerOpen: false });

  /** What Escape closes here; with nothing to close, the key goes on to the page. */
  function escapeAction(state: AppState): (() => void) | null {
    if (actions.isEmojiPopoverOpen()) return actions.closeEmojiPopover;
    if (state.editing) return actions.cancelEditing;
    if (state.replyDraft || state.forwardDraft) return actions.clearComposerHelper;
    return isBoardComposerOpen(state) ? closeBoardComposer : null;
  }

  function handleKeydown(event: KeyboardEvent): void {
    if (isInputMethodKey(event)) return;
    if (isSendKey(event, store.get())) {
      event.preventDefault();
      // Held down, the key that saves an edit would also send the draft that takes its place.
      if (!event.repeat) actions.sendChat();
      return;
    }
    const close = event.key === "Escape" && escapeAction(store.get());
    if (!close) return;
    stopEvent(event);
    // Held down, the key that closes a dialog or the chat's panel would also end the edit.
    if (!event.repeat) close();
  }

  return { bind: () => input.addEventListener("keydown", handleKeydown) };
}
