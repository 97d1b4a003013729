// Texts that another user wrote. A browser needs time that grows with the square of a text's length to lay out mixed
// writing directions, so one long quote could freeze the page. Each text is therefore cut where it is read.

import { appMsgMaxLen } from "./model/message";
import { asRawText, asText } from "./readers";

const NAME_MAX_LENGTH = 255;
/** Other clients may count characters, of which each takes up to two UTF-16 units. */
const MESSAGE_MAX_LENGTH = 2 * appMsgMaxLen;
/** The longest ending that still counts as a file's type. */
const EXTENSION = /\.[^.\s]{1,16}$/;

const DIRECTION_CONTROLS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/**
 * The text without the invisible characters that turn the reading direction. With them "fdp.exe" can be made to read as
 * "exe.pdf", and a name can turn round the id that is shown after it.
 */
function readingOneWay(text: string): string {
  return text.replace(DIRECTION_CONTROLS, "");
}

let segmenter: Intl.Segmenter | undefined;

/** Where the character at this place begins: an emoji takes several places. */
export function characterStart(text: string, place: number): number {
  if (typeof Intl.Segmenter === "function") segmenter ??= new Intl.Segmenter();
  return segmenter?.segment(text).containing(place)?.index ?? place;
}

/** The text's beginning, without a part of an emoji at its end: half a flag would read as a letter. */
export function cutText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  // Segmenting all of a huge text would take long, and the next character alone tells whether the cut is clean.
  const end = characterStart(text.slice(0, maxLength + 2), maxLength) || maxLength;
  return text.slice(0, end).replace(/[\ud800-\udbff]$/, "");
}

/** A user's, room's or file type's name, or the reason of a refusal, trimmed. */
export function asName(value: unknown): string {
  return cutText(readingOneWay(asText(value)), NAME_MAX_LENGTH);
}

/** A quote, a caption or a description. */
export function asLongText(value: unknown): string {
  return cutText(asRawText(value), appMsgMaxLen);
}

/** Like `asLongText`, with null in place of an absent text. */
export function asLongTextOrNull(value: unknown): string | null {
  return typeof value === "string" ? asLongText(value) : asLongText(value) || null;
}

/** Like `asName`, untrimmed, with null in place of an absent name. */
export function asNameOrNull(value: unknown): string | null {
  const name = asLongTextOrNull(value);
  return name && cutText(readingOneWay(name), NAME_MAX_LENGTH);
}

/** A message's own text stays whole unless no honest client can have sent it. */
export function asMessageText(value: unknown): string {
  return cutText(asRawText(value), MESSAGE_MAX_LENGTH);
}

/** A file's name. A long one keeps its extension. */
export function asFileName(value: unknown, maxLength = NAME_MAX_LENGTH): string {
  const name = readingOneWay(asRawText(value)).trim();
  const extension = EXTENSION.exec(name)?.[0] ?? "";
  return name.length > maxLength ? cutText(name, maxLength - extension.length) + extension : name;
}
