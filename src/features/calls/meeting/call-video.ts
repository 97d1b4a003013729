/**
 * Picks how tall a call's video may be and how many bits per second it gets. The mode decides
 * first, then the device, and the bitrate follows from the height alone.
 */
const LOW_END_MEMORY_GB = 2;

/** Video heights in pixels, with the bits per second that each may use. */
const VIDEO_TIERS = {
  audioOnly: { height: 180, bitrate: 150_000 },
  lowEnd: { height: 360, bitrate: 450_000 },
  mobile: { height: 480, bitrate: 900_000 },
  full: { height: 720, bitrate: 1_500_000 },
};

export interface CallDeviceProfile {
  mobile: boolean;
  saveData: boolean;
  effectiveType: string;
  deviceMemoryGb: number | null;
}

export function isLowEndCallDevice({ saveData, effectiveType, deviceMemoryGb }: CallDeviceProfile): boolean {
  // Unknown memory does not count as low; exactly 2 GB does.
  const lowMemory = deviceMemoryGb !== null && deviceMemoryGb <= LOW_END_MEMORY_GB;
  return saveData || lowMemory || effectiveType === "slow-2g" || effectiveType === "2g";
}

export function callVideoHeight(mode: "audio" | "video", profile: CallDeviceProfile): number {
  if (mode === "audio") return VIDEO_TIERS.audioOnly.height;
  if (isLowEndCallDevice(profile)) return VIDEO_TIERS.lowEnd.height;
  return VIDEO_TIERS[profile.mobile ? "mobile" : "full"].height;
}

export function callVideoBitrate(height: number): number {
  // Needs the tiers listed from lowest to tallest: 400 finds the 480 tier, and a height above 720
  // falls back to the full one.
  return (Object.values(VIDEO_TIERS).find((tier) => height <= tier.height) ?? VIDEO_TIERS.full).bitrate;
}
