import { createDebouncer } from "../../core/async/debounce";
import { oncePerFrame } from "../../core/async/next-frame";
import { autosizeInput } from "../../core/dom/fields/autosize-input";
import { replaceText } from "../../core/dom/fields/replace-text";
import type { AppState } from "../../core/model/app-state";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { applyDraftsLocal } from "../../persistence/stores/delivery-state";
import { setDraft } from "../../persistence/stores/drafts";

/** Every commit redraws the screen, so a burst of keystrokes makes at most one in this time. */
const COMMIT_INTERVAL_MS = 140;
const MIN_COMMIT_DELAY_MS = 24;

interface ComposerInputOptions {
  store: Store;
  input: HTMLTextAreaElement;
  inputWrap: HTMLElement;
  markUserActivity: () => void;
  scheduleBoardEditorPreview: () => void;
}

/** The text belongs to the selected chat even if a page or a dialog has covered it since the keystroke. */
function withComposerText(state: AppState, text: string): AppState {
  const key = selectedConversationKey(state);
  const isDraft = key && state.editing?.key !== key;
  return { ...(isDraft ? applyDraftsLocal(state, setDraft(state.drafts, key, text)) : state), input: text };
}

/** The one owner of the composer's text, from the keystroke to the state. */
export function createComposerInputStateFeature({ store, input, inputWrap, ...effects }: ComposerInputOptions) {
  const scheduleAutosize = oncePerFrame(() => autosizeInput(input)).schedule;
  const typingCommit = createDebouncer(() => {
    lastCommitAt = performance.now();
    commitInputUpdate();
  });
  let committedText = input.value;
  let lastCommitAt = Number.NEGATIVE_INFINITY;

  function commitInputUpdate(): void {
    typingCommit.cancel();
    const text = input.value;
    if (text === committedText) return;
    committedText = text;
    store.set((state) => withComposerText(state, text));
  }

  function updateComposerTypingUi(focused = document.activeElement === input): void {
    const hasText = input.value.trim() !== "";
    inputWrap.classList.toggle("composer-has-text", hasText);
    inputWrap.classList.toggle("composer-typing", hasText && focused);
    document.documentElement.classList.toggle("app-typing", hasText && focused);
    scheduleAutosize();
  }

  function followText(): void {
    updateComposerTypingUi();
    effects.scheduleBoardEditorPreview();
  }

  /**
   * Replaces the text for a caller that writes `input` and the drafts itself. It comes before that write:
   * the redraw takes the counter and the send button's state from the field.
   */
  function setComposerText(text: string): void {
    typingCommit.cancel();
    committedText = text;
    replaceText(input, text);
    followText();
  }

  /** Replaces the text as if the user had typed it. */
  function applyComposerInput(text: string): void {
    if (input.value !== text) replaceText(input, text);
    followText();
    commitInputUpdate();
  }

  function handleInputEvent(): void {
    effects.markUserActivity();
    followText();
    const waitMs = lastCommitAt + COMMIT_INTERVAL_MS - performance.now();
    if (waitMs <= 0) typingCommit.runNow();
    else typingCommit.scheduleOnce(Math.max(MIN_COMMIT_DELAY_MS, waitMs));
  }

  function handleFocus(): void {
    updateComposerTypingUi(true);
  }

  function handleBlur(): void {
    updateComposerTypingUi(false);
    commitInputUpdate();
  }

  function bind(): void {
    input.addEventListener("input", handleInputEvent);
    input.addEventListener("focus", handleFocus);
    input.addEventListener("blur", handleBlur);
  }

  return { bind, getComposerText: () => input.value, setComposerText, applyComposerInput, commitInputUpdate };
}

export type ComposerInputStateFeature = ReturnType<typeof createComposerInputStateFeature>;

/** The on-screen keyboard changes how tall the field may grow, and the field's width how many lines its text takes. */
export function createComposerViewportAutosize({ input }: Pick<ComposerInputOptions, "input">) {
  const fitViewport = () => document.activeElement === input && autosizeInput(input);
  const fitWidth = oncePerFrame(() => autosizeInput(input));
  let width = 0;

  /** A hidden field has no width and can't be measured, so a draft that came meanwhile is fitted when the field shows. */
  function followWidth(): void {
    if (width === input.clientWidth) return;
    width = input.clientWidth;
    fitWidth.schedule();
  }

  function bind(): void {
    window.visualViewport?.addEventListener("resize", fitViewport, { passive: true });
    if (typeof ResizeObserver === "function") new ResizeObserver(followWidth).observe(input);
  }

  return { bind };
}
