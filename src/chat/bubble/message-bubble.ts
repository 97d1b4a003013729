/*
 * Builds the line of one message. System messages go to their own mount; all others become a
 * bubble, whose content is either text or a file row with a footer. The content builders return
 * their elements together with traits, which renderBubble places in the frame and then passes on
 * as data attributes. Everything is built anew at each call, and nothing is kept between calls.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { captionOf } from "../../core/format/message-preview";
import { type ChatMessage, isChatMessageSelectable } from "../../core/model/message";
import type { AttachmentInfo } from "../media/attachment-info";
import { isSticker, isVisualMedia, renderFileRow } from "../media/file-row";
import { mountSysMessage } from "../system/system-mount";
import { renderMessageText } from "../text/message-text";
import { applyMessageDataAttributes, LINE_CLASSES } from "./message-attributes";
import { renderAttachFooter, renderMessageMeta } from "./message-meta";
import { renderMessageRef } from "./message-ref";
import { renderReactionsBar } from "./reactions-bar";
import { renderMessageSelectToggle } from "./select-toggle";
import { type MessagePeople, renderBubbleFrame } from "./sender";

/** Of the state, a bubble sees nothing else. The line is built again when any of these values changes. */
export interface MessageContent extends MessagePeople {
  message: ChatMessage;
  info: AttachmentInfo | null;
}

export interface MessageOptions {
  mobileUi: boolean;
  boardUi: boolean;
  msgIdx: number;
  selectionMode: boolean;
  selected: boolean;
}

function renderContentShell(content: HTMLElement, meta: HTMLElement): HTMLElement {
  return buildElement("div", { class: "msg-content-shell" }, [content, meta]);
}

function renderTextContent(message: ChatMessage, { boardUi }: MessageOptions) {
  const shell = renderContentShell(renderMessageText(message.text, { boardUi }), renderMessageMeta(message));
  return { children: [shell], traits: { text: message.text } };
}

function renderFileContent(
  message: ChatMessage,
  info: AttachmentInfo,
  options: MessageOptions & { selectionBtn: HTMLElement | null },
) {
  const caption = captionOf(message);
  const rowOptions = { ...options, caption };
  // The file info is passed along because the state of the transfer can replace the delivery mark
  // of the message.
  const meta = renderMessageMeta(message, info);
  const captionElement = caption ? renderMessageText(caption, { boardUi: options.boardUi, isCaption: true }) : null;
  // A picture or video without a caption carries the time on top of itself. With a caption, or for
  // any other file, the time goes into a footer below.
  const metaOverPicture = isVisualMedia(info) && !caption;
  const footer = metaOverPicture ? meta : renderAttachFooter(captionElement, meta, isVisualMedia(info));
  return {
    children: [renderFileRow(info, rowOptions), footer],
    traits: {
      text: caption,
      file: info.kind,
      footer: metaOverPicture ? "overlay" : "stacked",
      sticker: isSticker(info, rowOptions),
    },
  } as const;
}

function renderBubble({ message, info, sender, quoted }: MessageContent, options: MessageOptions): HTMLElement {
  const { mobileUi, boardUi, msgIdx, selectionMode, selected } = options;
  const toggle =
    selectionMode && isChatMessageSelectable(message)
      ? renderMessageSelectToggle({ selectionIdx: msgIdx, selected })
      : null;
  // Outside boards a file row takes the toggle in itself. In the remaining cases renderBubble has
  // to place it, and the two ways must exclude each other, since one element cannot stand in two
  // places.
  const toggleInRow = info !== null && !boardUi;
  const content = info
    ? renderFileContent(message, info, { ...options, selectionBtn: toggleInRow ? toggle : null })
    : renderTextContent(message, options);
  const reactions = renderReactionsBar(message);
  const className = classNames(LINE_CLASSES[message.kind], info && "msg-attach");
  const { line, body } = renderBubbleFrame(className, sender);
  // Nulls are removed because append would write them out as the word "null". The order is what
  // the reader sees: quote, content, reactions.
  body.append(...[renderMessageRef(message, quoted), ...content.children, reactions].filter((part) => part !== null));
  // The toggle stands beside the body, after it for outgoing messages and before it for others.
  // This relies on the frame having already put the body inside a parent.
  if (toggle && !toggleInRow) body.insertAdjacentElement(message.kind === "out" ? "afterend" : "beforebegin", toggle);
  // Comes last, as it needs the traits and the outcome of the reactions bar.
  applyMessageDataAttributes(line, message, { ...content.traits, hasReacts: reactions !== null, boardUi, mobileUi });
  return line;
}

export function renderMessage(content: MessageContent, options: MessageOptions): HTMLElement {
  const { message } = content;
  // System lines skip the bubble entirely, so they get no sender, toggle, reactions or delivery
  // mark from here, just the attributes below.
  if (message.kind !== "sys") return renderBubble(content, options);
  const line = mountSysMessage(message);
  applyMessageDataAttributes(line, message, { ...options, text: message.text });
  return line;
}
