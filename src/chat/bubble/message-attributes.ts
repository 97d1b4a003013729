/*
 * Turns the facts about a message into data attributes on its line. Some come from the message
 * itself, the rest from the traits the renderer worked out while drawing. They are gathered in one
 * table and written by a single loop.
 */
import type { FileKind } from "../../core/format/files/file-kind";
import { type ChatMessage, fileOf } from "../../core/model/message";
import { isEmojiOnlyText } from "../text/emoji-only";
import { messageRefKind } from "./message-ref";

export const LINE_CLASSES: Record<ChatMessage["kind"], string> = {
  in: "msg msg-in",
  out: "msg msg-out",
  sys: "msg msg-sys",
};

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
  // Falsy values mean that the attribute is left out, so readers should test for its presence and
  // not for "0" or "false".
  const values: Record<string, string | boolean | null | undefined> = {
    "data-msg-kind": kind,
    "data-msg-attach": (fileOf(message) ?? attachment)?.kind,
    "data-msg-action": kind === "sys" && attachment?.kind === "action" && attachment.payload.kind,
    "data-msg-file": traits.file,
    "data-msg-footer": traits.footer,
    "data-msg-ref": refKind,
    "data-msg-has-ref": refKind !== null,
    "data-msg-has-reacts": traits.hasReacts,
    "data-msg-has-caption": hasText && traits.file !== undefined,
    "data-msg-has-text": hasText,
    "data-msg-emoji-only": isEmojiOnlyText(traits.text),
    "data-msg-board": traits.boardUi,
    "data-msg-mobile": traits.mobileUi,
    "data-msg-album": traits.album,
    "data-msg-sticker": traits.sticker,
  };
  // The loop only sets attributes and does not remove old ones, so it expects a newly built line.
  // True becomes "1", a string is written as it is: a stacked footer gives
  // data-msg-footer="stacked".
  for (const name in values) {
    const value = values[name];
    if (value) line.setAttribute(name, value === true ? "1" : value);
  }
}
