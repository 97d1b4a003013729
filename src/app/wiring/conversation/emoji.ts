/*
 * Builds a loader for the emoji picker, provides it and installs its listeners at once. It is
 * given both `applyComposerInput`, for changing the composer's text, and `send`, for what goes to
 * the server.
 */
import type { AppContext } from "../../app-context";
import { createEmojiPopoverLoader } from "../../loaders/chat/emoji-popover";

/** The emoji picker, for the composer and for reactions. */
export function wireEmoji({ store, layout, features, provide, send }: AppContext): void {
  const { inputWrap, input, emojiBtn: emojiButton } = layout;
  const { applyComposerInput } = features.composerInputStateFeature;
  const popover = createEmojiPopoverLoader({ store, inputWrap, input, emojiButton, send, applyComposerInput });
  provide("emojiPopoverFeature", popover).installEventListeners();
}
