import { cutText } from "../bounded-text";
import { UNNAMED_FILE } from "../model/files";
import { type ChatMessage, fileOf, type MessageAttachment, type MessageRef } from "../model/message";
import { fileBadge, fileBadgeKind, fileKindLabel } from "./files/file-badge";

const PREVIEW_LENGTH = 180;

export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

/** A file sent without a caption carries a text that begins with "[file]". */
export function captionFromText(text: string): string {
  const caption = text.trim();
  return caption.startsWith("[file]") ? "" : caption;
}

/** The text beside the line's file. A file that was forwarded without a caption has its own label as the text. */
export function captionOf({ text, attachment, forward }: ChatMessage): string {
  const caption = captionFromText(text);
  const isLabel =
    !attachment && forward?.attachment && caption === formatRefPreview({ attachment: forward.attachment });
  return isLabel ? "" : caption;
}

/** What the author wrote. The first cell of a table can be empty, so a text keeps its leading blanks. */
export function writtenTextOf(message: ChatMessage): string {
  return fileOf(message) ? captionOf(message) : message.text.trimEnd();
}

export function truncatePreviewText(text: string, limit = PREVIEW_LENGTH): string {
  const trimmed = text.trim();
  return trimmed.length <= limit ? trimmed : `${cutText(trimmed, limit - 1)}…`;
}

export function getMessagePreviewText({ kind, text, attachment }: ChatMessage): string {
  const line = collapseWhitespace(text);
  if (line) return line;
  if (attachment?.kind !== "file") return kind === "sys" ? "Системное сообщение" : "Сообщение";
  return `${fileBadge(attachment.name, attachment.mime).label}: ${attachment.name || UNNAMED_FILE}`;
}

export function formatSearchHistoryAttachmentLabel(attachment: MessageAttachment | undefined): string {
  if (!attachment) return "";
  if (attachment.kind === "action") return "Действие";
  const word = fileKindLabel(fileBadgeKind(attachment.name, attachment.mime));
  const name = attachment.name.trim();
  return name ? `${word}: ${name}` : word;
}

/** One line about the message that a reply answers or a forward repeats. */
export function formatRefPreview({ text = "", attachment }: MessageRef): string {
  const named = attachment?.kind === "file" ? { ...attachment, name: attachment.name || UNNAMED_FILE } : attachment;
  return captionFromText(collapseWhitespace(text)) || formatSearchHistoryAttachmentLabel(named) || "Сообщение";
}

function messageNoun(count: number): string {
  const units = count % 10;
  const isTeen = Math.trunc(count / 10) % 10 === 1;
  if (isTeen || units === 0 || units > 4) return "сообщений";
  return units === 1 ? "сообщение" : "сообщения";
}

export function formatMessageCount(count: number): string {
  const whole = Math.max(0, Math.trunc(count));
  return `${whole} ${messageNoun(whole)}`;
}
