/*
 * Builds the lazily loaded emoji picker around the composer's input and emoji button, and listens
 * to that button at once, so the first click can already ask for the picker.
 */
import type { AppContext } from "../../app-context";
import { createEmojiPopoverLoader } from "./emoji-popover-loader";

/** The emoji picker, for the composer and for reactions. */
export function wireEmoji({ store, layout, features, send }: AppContext) {
  const { inputWrap, input, emojiBtn: emojiButton } = layout;
  const { applyComposerInput } = features.composerInputStateFeature;
  const options = { store, inputWrap, input, emojiButton, send, applyComposerInput };
  const emojiPopoverFeature = createEmojiPopoverLoader(options);
  emojiPopoverFeature.installEventListeners();
  return { emojiPopoverFeature };
}
