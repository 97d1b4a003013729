/*
 * Draws a message's text as one div. Emoji-only text is never handled as a board post, even with
 * `boardUi` set, and whatever is no post goes through `renderLinkifiedText`, which yields links,
 * mentions and plain text.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { renderBoardPost } from "./board-post";
import { isEmojiOnlyText } from "./emoji-only";
import { renderLinkifiedText } from "./linkified-text";

interface MessageTextOptions {
  boardUi?: boolean;
  isCaption?: boolean;
}

export function renderMessageText(text: string, { boardUi, isCaption }: MessageTextOptions): HTMLElement {
  const emojiOnly = isEmojiOnlyText(text);
  const isPost = boardUi && !emojiOnly;
  const className = classNames(
    "msg-text",
    isCaption && "msg-caption",
    isPost && "msg-text-board",
    emojiOnly && "msg-emoji-only",
  );
  return buildElement("div", { class: className }, isPost ? [renderBoardPost(text)] : renderLinkifiedText(text));
}
