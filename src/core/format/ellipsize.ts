import { cutText } from "../bounded-text";

const ELLIPSIS_ROOM = 3;

/** The text whole while it fits `maxLength`; otherwise its beginning and "…". */
export function ellipsize(text: string, maxLength: number): string {
  return text.length > maxLength ? `${cutText(text, maxLength - ELLIPSIS_ROOM)}…` : text;
}
