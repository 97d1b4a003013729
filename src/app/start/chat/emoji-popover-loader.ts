/*
 * Opens the emoji picker on request, with its code loaded on first use. The latest request is
 * remembered in one slot, and a later request or a close takes its place, so an outdated opening
 * does nothing when the code arrives.
 */
import type { EmojiPopoverFeature, EmojiPopoverOptions, ReactionTarget } from "../../../chat/emoji/emoji-popover";
import { lazyModule } from "../../../core/async/lazy-module";

type Opening = (popover: EmojiPopoverFeature) => void;

/** Stands in for the emoji picker: of the openings asked for while it loads, only the last one happens. */
export function createEmojiPopoverLoader(options: EmojiPopoverOptions) {
  const feature = lazyModule(async () => {
    const { createEmojiPopoverFeature } = await import("../../../chat/emoji/emoji-popover");
    return createEmojiPopoverFeature(options);
  });
  let wanted: Opening | null = null;

  function request(opening: Opening): void {
    wanted = opening;
    feature.whenLoaded((popover) => {
      // If open and then openForReaction are asked for during the load, only the second still
      // matches wanted. After a close it is null and neither matches.
      if (wanted === opening) opening(popover);
    });
  }

  const open = () => request((popover) => popover.open());
  const isOpen = () => feature.peek()?.isOpen() ?? false;

  function close(): void {
    wanted = null;
    feature.peek()?.close();
  }

  function installEventListeners(): void {
    options.emojiButton.addEventListener("click", (event) => {
      event.preventDefault();
      // isOpen is false during the load, so a second click asks again and takes the place of the
      // first.
      if (isOpen()) close();
      else open();
    });
  }

  return {
    installEventListeners,
    open,
    openForReaction: (target: ReactionTarget) => request((popover) => popover.openForReaction(target)),
    close,
    isOpen,
  };
}

export type EmojiPopoverLoader = ReturnType<typeof createEmojiPopoverLoader>;
