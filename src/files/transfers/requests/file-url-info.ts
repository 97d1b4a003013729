/*
 * Turns the server's "file_url" frame into a plain record about the file, and on the way hands the
 * access token of each address to the HTTP side.
 */
import { asFileName, asName } from "../../../core/bounded-text";
import { type FileMeta, UNNAMED_FILE } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asNumber, asText } from "../../../core/readers";
import { registerFileUrlToken } from "../http/file-urls";

/**
 * Zero, negative and unreadable numbers all become null. So a frame with size 0 falls through `??`
 * to the known size, while a width of 0 is simply unknown.
 */
function asMeasure(value: unknown): number | null {
  const number = asNumber(value);
  return number !== null && number > 0 ? number : null;
}

/** Reads a "file_url" frame, filling its gaps from what is known, and keeps its tokens for the two addresses. */
export function takeFileUrlInfo(frame: GatewayMessage, known: FileMeta) {
  const url = asText(frame.url);
  const thumbUrl = asText(frame.thumb_url);
  registerFileUrlToken(url, asText(frame.auth_token));
  registerFileUrlToken(thumbUrl, asText(frame.thumb_auth_token));
  // Text readers give "" for a gap, hence `||` here; measures give null, hence `??`.
  return {
    url,
    name: asFileName(frame.name) || known.name || UNNAMED_FILE,
    size: asMeasure(frame.size) ?? known.size,
    mime: asName(frame.mime) || known.mime,
    sha256: asText(frame.sha256).toLowerCase() || null,
    duration_s: asMeasure(frame.duration_s),
    media_w: asMeasure(frame.media_w),
    media_h: asMeasure(frame.media_h),
    thumb_url: thumbUrl || null,
    thumb_mime: asText(frame.thumb_mime) || null,
    thumb_w: asMeasure(frame.thumb_w),
    thumb_h: asMeasure(frame.thumb_h),
  };
}

export type FileUrlInfo = ReturnType<typeof takeFileUrlInfo>;
