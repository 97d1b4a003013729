import { normalizeHandle } from "./form-text";
import { digitsOf } from "./id-digits";
import { convertKeyboardLayout } from "./keyboard-layout";

const MAX_QUERY_LENGTH = 256;
const MIN_ID_DIGITS = 3;
const ROOM_ID_PATTERN = /^(grp-[a-z0-9-]{0,64}|b-[a-z0-9-]{1,64})$/;

export interface DirectorySearchQuery {
  query: string;
  kind: "room_id" | "handle" | "id";
}

/** What to ask the server's directory for, or null when the input names nothing it could find. */
export function parseDirectorySearchQuery(input: string): DirectorySearchQuery | null {
  const text = input.trim().slice(0, MAX_QUERY_LENGTH);
  const roomId = text.trim().toLowerCase();
  if (ROOM_ID_PATTERN.test(roomId)) return { query: roomId, kind: "room_id" };

  const handle = parseHandle(text.trim());
  if (handle) return { query: handle, kind: "handle" };

  return digitsOf(text).length >= MIN_ID_DIGITS ? { query: text, kind: "id" } : null;
}

function parseHandle(text: string): string | null {
  // Without the "@", words and numbers are more likely a name or an id.
  if (!text.startsWith("@")) return /[\s-]|^\d+$/.test(text) ? null : normalizeHandle(text);
  // Handles are Latin, so Cyrillic letters mean that the wrong layout was on.
  return normalizeHandle(text) ?? normalizeHandle(convertKeyboardLayout(text, "ruToEn"));
}
