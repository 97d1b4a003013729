import type { FileKind } from "../../core/format/files/file-kind";
import type { ChatMessage } from "../../core/model/message";
import { isEmojiOnlyText } from "../text/emoji-only";
import { messageRefKind } from "./message-ref";

interface MessageTraits {
  /** The text or the caption, as shown. */
  text: string;
  file?: FileKind;
  footer?: "stacked" | "overlay";
  hasReacts?: boolean;
  boardUi?: boolean;
  mobileUi?: boolean;
  album?: boolean;
  sticker?: boolean;
}

/** Labels a line for the style sheet and for the click, gesture and selection code. */
export function applyMessageDataAttributes(line: HTMLElement, message: ChatMessage, traits: MessageTraits): void {
  const { kind, attachment } = message;
  const hasText = traits.text.trim() !== "";
  const refKind = messageRefKind(message);
  const values = {
    kind,
    attach: attachment?.kind,
    action: kind === "sys" && attachment?.kind === "action" && attachment.payload.kind,
    file: traits.file,
    footer: traits.footer,
    ref: refKind,
    "has-ref": refKind !== null,
    "has-reacts": traits.hasReacts,
    "has-caption": hasText && traits.file !== undefined,
    "has-text": hasText,
    "emoji-only": isEmojiOnlyText(traits.text),
    board: traits.boardUi,
    mobile: traits.mobileUi,
    album: traits.album,
    sticker: traits.sticker,
  };
  for (const [name, value] of Object.entries(values)) {
    if (value) line.setAttribute(`data-msg-${name}`, value === true ? "1" : value);
  }
}
