import type { ChatKind } from "../model/chat-target";
import { digitsOf } from "./input/id-digits";

/** What stands in for a missing picture. User ids are mostly digits, and their last ones differ most. */
export function avatarInitials(kind: ChatKind, id: string): string {
  if (kind === "group") return "G";
  if (kind === "board") return "B";
  return digitsOf(id).slice(-2) || id.trim().slice(0, 2).toUpperCase() || "—";
}

/** A hue from 0 to 359 that is always the same for the same text. */
export function avatarHue(text: string): number {
  let hue = 0;
  for (let index = 0; index < text.length; index++) hue = (hue * 31 + text.charCodeAt(index)) % 360;
  return hue;
}
