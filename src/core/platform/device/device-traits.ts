import { asRecord } from "../../readers";
import { hasCoarsePointer, matchesMedia } from "./media-query";

export const PHONE_WIDTH_QUERY = "(max-width: 600px)";

/** Reads a member of `navigator` that only some browsers have, and that privacy tools may trap. */
export function readNavigatorHint(name: string): unknown {
  try {
    return Reflect.get(navigator, name);
  } catch {
    return undefined;
  }
}

export function getUserAgent(): string {
  const userAgent = readNavigatorHint("userAgent");
  return typeof userAgent === "string" ? userAgent : "";
}

export function getTouchPoints(): number {
  return Number(readNavigatorHint("maxTouchPoints")) || 0;
}

/** In gigabytes; null where the browser keeps it to itself. */
export function getDeviceMemoryGb(): number | null {
  const memory = Number(readNavigatorHint("deviceMemory"));
  return memory > 0 ? memory : null;
}

export function getConnectionHints(): { saveData: boolean; effectiveType: string } {
  const { saveData, effectiveType } = asRecord(readNavigatorHint("connection"));
  return {
    saveData: Boolean(saveData),
    effectiveType: typeof effectiveType === "string" ? effectiveType.toLowerCase() : "",
  };
}

export function isIosDevice(): boolean {
  const userAgent = getUserAgent();
  // An iPad presents itself as a Mac; only its touch screen gives it away.
  return /iPad|iPhone|iPod/i.test(userAgent) || (/Macintosh/i.test(userAgent) && getTouchPoints() > 1);
}

/** Also any other browser on iOS. */
export function isSafari(): boolean {
  return readNavigatorHint("vendor") === "Apple Computer, Inc.";
}

/**
 * Without a reader, as in Chrome on Android, a frame offers to leave the app for the document. Older browsers don't tell, and
 * iOS draws a PDF without one.
 */
export function hasPdfReader(): boolean {
  return isIosDevice() || readNavigatorHint("pdfViewerEnabled") !== false;
}

/** The flag that iOS sets for a page opened from the home screen. */
export function isHomeScreenApp(): boolean {
  return Boolean(readNavigatorHint("standalone"));
}

export function isStandaloneDisplay(): boolean {
  return isHomeScreenApp() || matchesMedia("(display-mode: standalone)") || matchesMedia("(display-mode: fullscreen)");
}

export function isIosStandalone(): boolean {
  return isIosDevice() && isStandaloneDisplay();
}

/**
 * Whether the main pointer is a finger or a pen, and no mouse, whatever the width. A laptop keeps its mouse beside a touch
 * screen, while some phones only list one.
 */
export function isCoarsePointerUi(): boolean {
  return matchesMedia("(pointer: coarse)") || matchesMedia("(hover: none)");
}

export function isPhoneWidth(): boolean {
  return matchesMedia(PHONE_WIDTH_QUERY);
}

export function isMobileLikeUi(): boolean {
  return isPhoneWidth() || hasCoarsePointer() || matchesMedia("(hover: none)");
}
