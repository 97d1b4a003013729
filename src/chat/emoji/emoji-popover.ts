import { writeText } from "../../core/dom/fields/typed-text";
import { focusElement } from "../../core/dom/focus";
import { insertTextAtSelection } from "../../core/format/input/text-insertion";
import { requireConnected, requireSent, requireSignedIn } from "../../core/guards";
import type { Send } from "../../core/model/frames/gateway-message";
import { reactionAfterPick } from "../../core/model/message";
import { isCoarsePointerUi } from "../../core/platform/device/device-traits";
import type { Store } from "../../core/store";
import { createEmojiPicker } from "./emoji-picker";
import { rememberEmoji } from "./emoji-recents";

export interface ReactionTarget {
  key: string;
  /** The message's server id. */
  msgId: number;
}

export interface EmojiPopoverOptions {
  store: Store;
  inputWrap: HTMLElement;
  input: HTMLTextAreaElement;
  emojiButton: HTMLElement;
  send: Send;
  /** Replaces the composer's text as if the user had typed it. */
  applyComposerInput: (text: string) => void;
}

/** The emoji picker above the composer: a pick is typed into the composer, or becomes a reaction to a message. */
export function createEmojiPopoverFeature(options: EmojiPopoverOptions) {
  const { store, inputWrap, input, emojiButton, send, applyComposerInput } = options;
  const picker = createEmojiPicker({ onPick: pick, onClose: close });
  let openedFor: ReactionTarget | "composer" | null = null;

  /** A finger that wants to write taps the composer. Raised unasked, the keyboard would push the picker away from it. */
  function focusComposer(): void {
    if (!isCoarsePointerUi()) focusElement(input);
  }

  function show(purpose: ReactionTarget | "composer"): void {
    openedFor = purpose;
    emojiButton.classList.add("btn-active");
    picker.element.style.setProperty("--composer-h-at-opening", `${inputWrap.offsetHeight}px`);
    picker.show();
    // Not the search field: the user may type on, and there Escape closes the picker too.
    focusComposer();
  }

  /** Takes the focus neither from another field or a dialog, nor from a text that has been marked. */
  function writeOn(): void {
    const { activeElement, body } = document;
    const isNowhere = activeElement === body && getSelection()?.isCollapsed !== false;
    if (isNowhere || inputWrap.contains(activeElement)) focusComposer();
  }

  function close(): void {
    if (!openedFor) return;
    openedFor = null;
    emojiButton.classList.remove("btn-active");
    writeOn();
    picker.hide();
  }

  function insertIntoComposer(emoji: string): void {
    if (input.disabled) return;
    const { value, selectionStart, selectionEnd } = input;
    const edit = insertTextAtSelection({ value, selectionStart, selectionEnd, insertText: emoji });
    focusComposer();
    writeText(input, edit.value);
    applyComposerInput(edit.value);
    input.setSelectionRange(edit.caret, edit.caret);
    rememberEmoji(emoji);
  }

  function sendReaction({ key, msgId }: ReactionTarget, picked: string): void {
    const message = store.get().conversations[key]?.findLast(({ id }) => id === msgId);
    if (!message) return;
    const emoji = reactionAfterPick(message, picked);
    if (requireSent(store, send, { type: "reaction_set", id: msgId, emoji })) rememberEmoji(picked);
  }

  function react(target: ReactionTarget, emoji: string): void {
    if (requireConnected(store)) {
      // The picker stays, so the pick can be repeated after signing in.
      if (!requireSignedIn(store)) return;
      sendReaction(target, emoji);
    }
    close();
  }

  function pick(emoji: string): void {
    if (openedFor === "composer") insertIntoComposer(emoji);
    else if (openedFor) react(openedFor, emoji);
  }

  /** The button is left to its own click, which would otherwise reopen what its press had closed. */
  function closeOnOutsidePress(event: PointerEvent): void {
    const path = event.composedPath();
    if (!openedFor || path.includes(picker.element) || path.includes(emojiButton)) return;
    close();
    // The press itself goes on to take the focus.
    document.addEventListener("pointerup", writeOn, { once: true });
  }

  (inputWrap.querySelector(".composer-field") ?? inputWrap).append(picker.element);
  document.addEventListener("pointerdown", closeOnOutsidePress, { capture: true });

  return {
    open(): void {
      if (!input.disabled) show("composer");
    },
    openForReaction: (target: ReactionTarget) => show(target),
    close,
    isOpen: () => openedFor !== null,
  };
}

export type EmojiPopoverFeature = ReturnType<typeof createEmojiPopoverFeature>;
