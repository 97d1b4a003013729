/*
 * Builds the address at which a call's meeting opens, with the settings for its mode in the
 * fragment, or null when the base or the room is blank.
 */
import type { CallMode } from "../../core/model/dialogs/modal-state";
import { getMeetBaseUrl } from "../../core/platform/network/endpoints";
import { encodeAddressPart, sanitizeUrl, stripTrailingSlashes } from "../../core/platform/network/urls";

const SKIP_PREJOIN = { "config.prejoinPageEnabled": "false" };
const VOICE_ONLY = { "config.startWithVideoMuted": "true", "config.startWithAudioMuted": "false" };

export function buildMeetRoomUrl(baseUrl: string, roomName: string, mode: CallMode): string | null {
  const base = stripTrailingSlashes(baseUrl);
  const room = roomName.trim();
  if (!base || !room) return null;
  // For a video call the spread value is false, which adds nothing, so only the prejoin setting
  // remains.
  const settings = new URLSearchParams({ ...SKIP_PREJOIN, ...(mode === "audio" && VOICE_ONLY) });
  // Browsers leave what follows the # out of the HTTP request, so the settings reach only the
  // page's own scripts.
  return `${base}/${encodeAddressPart(room)}#${settings}`;
}

/** Null means that calls are not configured, or that the call has no room yet. */
export function buildMeetUrl(roomName: string, mode: CallMode): string | null {
  const url = buildMeetRoomUrl(getMeetBaseUrl(), roomName, mode);
  return url && sanitizeUrl(url, { base: location.href, allowedProtocols: ["https:", "http:"] });
}
