/*
 * Builds the body of a system line from its linkified text, followed by answer buttons when the
 * attachment is an action that has any. A text made up of pictographs alone gets an extra class.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import type { ChatMessage } from "../../core/model/message";
import { isPictographsOnly } from "../text/emoji-only";
import { renderLinkifiedText } from "../text/linkified-text";
import { renderSysActionButtons } from "./action-buttons";

export function renderSysMessageBody({ text, attachment }: ChatMessage): HTMLElement {
  const className = classNames("msg-text", isPictographsOnly(text) && "msg-emoji-only");
  return buildElement("div", { class: "msg-body" }, [
    buildElement("div", { class: className }, renderLinkifiedText(text)),
    attachment?.kind === "action" && renderSysActionButtons(attachment.payload),
  ]);
}
