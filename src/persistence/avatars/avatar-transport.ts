/*
 * Splits an avatar's data URL into the type and Base64 text that are sent, and refuses a malformed
 * one, another image type or more than 45 KiB.
 */
import { KIB } from "../../core/units";

const AVATAR_TRANSPORT_MAX_BYTES = 45 * KIB;
const TRANSPORT_TYPES = ["image/png", "image/jpeg", "image/webp"];
const IMAGE_DATA_URL = /^data:(image\/[a-z0-9.+-]+);base64,([a-z0-9+/=\s]+)$/i;

/**
 * Four characters carry three bytes, less one for each `=`: "QUI=" gives 3 - 1 = 2.
 */
function estimateBase64Bytes(base64: string): number {
  const compact = base64.replace(/\s/g, "");
  const padding = compact.endsWith("==") ? 2 : Number(compact.endsWith("="));
  return Math.max(0, Math.floor((compact.length * 3) / 4) - padding);
}

/** The form in which an avatar goes to the server. Throws an error whose message is a code. */
export function parseAvatarDataUrl(dataUrl: string) {
  const [, type, body] = IMAGE_DATA_URL.exec(dataUrl.trim()) ?? [];
  if (!type || !body) throw new Error("bad_avatar_data");
  const mime = type.toLowerCase();
  if (!TRANSPORT_TYPES.includes(mime)) throw new Error("bad_avatar_mime");
  const base64 = body.replace(/\s/g, "");
  const bytes = estimateBase64Bytes(base64);
  // A body of `=` alone counts as 0 bytes and gets this code too.
  if (bytes === 0 || bytes > AVATAR_TRANSPORT_MAX_BYTES) throw new Error("avatar_transport_too_large");
  return { mime, base64, bytes };
}
