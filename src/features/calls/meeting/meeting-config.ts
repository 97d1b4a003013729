/*
 * Turns the call mode and the traits of the device into the configuration that a meeting starts
 * with. The profile is detected separately and passed in; the height picked for it then sets both
 * the camera constraint and the bitrate caps, so the two agree.
 */
import type { CallMode } from "../../../core/model/dialogs/modal-state";
import { getConnectionHints, getDeviceMemoryGb, getUserAgent } from "../../../core/platform/device/device-traits";
import { type CallDeviceProfile, callVideoBitrate, callVideoHeight, isLowEndCallDevice } from "./call-video";

const LOW_LAYER_MAX_BPS = 200_000;
const HIGH_LAYER_MIN_BPS = 900_000;

/** The call window has its own controls, so the meeting shows none. */
export const BARE_INTERFACE = { TOOLBAR_BUTTONS: [], SHOW_JITSI_WATERMARK: false, SHOW_WATERMARK_FOR_GUESTS: false };

export function detectCallDeviceProfile(): CallDeviceProfile {
  return {
    mobile: /Android|iPhone|iPad|iPod|Mobile/i.test(getUserAgent()),
    ...getConnectionHints(),
    deviceMemoryGb: getDeviceMemoryGb(),
  };
}

export function buildMeetingConfig(mode: CallMode, profile: CallDeviceProfile) {
  const height = callVideoHeight(mode, profile);
  // The low cap stays at or under this bitrate and the high cap at or over it: 360p gives 200,000,
  // 450,000 and 900,000, while 720p gives 200,000, 1,500,000 and 1,500,000.
  const bitrate = callVideoBitrate(height);
  return {
    prejoinPageEnabled: false,
    disableDeepLinking: true,
    startWithVideoMuted: mode === "audio",
    startWithAudioMuted: false,
    toolbarButtons: [],
    constraints: { video: { height: { ideal: height, max: height } } },
    videoQuality: {
      maxBitratesVideo: {
        low: Math.min(LOW_LAYER_MAX_BPS, bitrate),
        standard: bitrate,
        high: Math.max(HIGH_LAYER_MIN_BPS, bitrate),
      },
    },
    maxFullResolutionParticipants: isLowEndCallDevice(profile) ? 1 : 2,
    enableLayerSuspension: true,
  };
}
