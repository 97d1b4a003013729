/*
 * Describes the environment in two steps. The first reads all that is needed from the browser into
 * a plain object of signals; the second derives the profile from that object alone, so equal
 * signals give equal profiles. System, device and touch are judged separately but share the same
 * small tests for iPhone, iPad, Android and a coarse pointer, which keeps their answers
 * consistent.
 */
import { asList, asRecord, asText } from "../../readers";
import { getTouchPoints, getUserAgent, isHomeScreenApp, readNavigatorHint } from "./device-traits";
import { hasCoarsePointer, matchesMedia } from "./media-query";

/**
 * Both bounds are inclusive and apply to touch screens: 600 is still mobile, 601 to 1024 is a
 * tablet, and 1025 is a desktop unless the user agent says otherwise.
 */
const MOBILE_MAX_WIDTH_PX = 600;
const TABLET_MAX_WIDTH_PX = 1024;

/** In order: each of these also names those below it that it is built on. */
const BROWSERS = [
  { name: "edge", engine: "chromium", agent: /edg/i, brand: /edge/i },
  { name: "samsung", engine: "chromium", agent: /samsungbrowser/i, brand: /samsung/i },
  { name: "yandex", engine: "chromium", agent: /yabrowser/i, brand: /yandex/i },
  { name: "opera", engine: "chromium", agent: /opr|opera/i, brand: /opera/i },
  { name: "firefox", engine: "gecko", agent: /firefox|fxios/i, brand: /firefox/i },
  { name: "chrome", engine: "chromium", agent: /chrome|crios/i, brand: /chrome|chromium/i },
  { name: "safari", engine: "webkit", agent: /safari/i, brand: null },
] as const;

/**
 * The platform helps where the user agent names no system: "Win32", "MacIntel" and "Linux x86_64"
 * each match their entry.
 */
const DESKTOP_SYSTEMS = [
  { name: "windows", agent: /windows/i, platform: /win/i },
  { name: "macos", agent: /mac os x|macintosh/i, platform: /mac/i },
  { name: "linux", agent: /linux/i, platform: /linux/i },
] as const;

export function readEnvironmentSignals() {
  const brands = asList(asRecord(readNavigatorHint("userAgentData")).brands);
  return {
    userAgent: getUserAgent(),
    platform: asText(readNavigatorHint("platform")),
    maxTouchPoints: getTouchPoints(),
    brands: brands.map((entry) => asText(asRecord(entry).brand)).filter(Boolean),
    pointerCoarse: hasCoarsePointer(),
    hoverNone: matchesMedia("(hover: none)") || matchesMedia("(any-hover: none)"),
    innerWidth: window.innerWidth,
    innerHeight: window.innerHeight,
    standalone: isHomeScreenApp() || matchesMedia("(display-mode: standalone)"),
    fullscreen: Boolean(document.fullscreenElement) || matchesMedia("(display-mode: fullscreen)"),
  };
}

export type EnvironmentSignals = ReturnType<typeof readEnvironmentSignals>;

export function classifyEnvironment(signals: EnvironmentSignals) {
  const { userAgent, brands } = signals;
  const os = classifyOs(signals);
  // The first entry that matches by either sign wins. With the brands "Chromium" and "Yandex", the
  // Yandex entry is reached before the Chrome entry, although both would match. Safari has no
  // brand to test and is found by its user agent alone.
  const browser = BROWSERS.find(({ agent, brand }) => agent.test(userAgent) || brand?.test(brands.join()));
  return {
    os,
    browser: browser?.name ?? "unknown",
    // Every browser on iOS runs on the system's engine.
    engine: os === "ios" ? "webkit" : (browser?.engine ?? guessEngine(userAgent)),
    device: classifyDevice(signals),
    display: classifyDisplay(signals),
    touch: signals.maxTouchPoints > 0 || isCoarse(signals),
    width: Math.round(signals.innerWidth),
    height: Math.round(signals.innerHeight),
  } as const;
}

export type EnvironmentProfile = ReturnType<typeof classifyEnvironment>;

function isIphone({ userAgent }: EnvironmentSignals): boolean {
  return /iphone|ipod/i.test(userAgent);
}

/**
 * An iPad may call itself a Macintosh, but it reports several touch points, where a Mac reports
 * none.
 */
function isIpad({ userAgent, maxTouchPoints }: EnvironmentSignals): boolean {
  return /ipad/i.test(userAgent) || (/macintosh/i.test(userAgent) && maxTouchPoints > 1);
}

function isAndroid({ userAgent }: EnvironmentSignals): boolean {
  return /android/i.test(userAgent);
}

/**
 * The signals also cover secondary pointers, so a laptop with a touch screen counts as coarse even
 * while its mouse is in use.
 */
function isCoarse({ pointerCoarse, hoverNone }: EnvironmentSignals): boolean {
  return pointerCoarse || hoverNone;
}

/**
 * The mobile systems must be ruled out first: an iPhone's user agent contains "like Mac OS X" and
 * Android's contains "Linux", so the desktop list would claim both.
 */
function classifyOs(signals: EnvironmentSignals) {
  if (isIphone(signals) || isIpad(signals)) return "ios";
  if (isAndroid(signals)) return "android";
  const system = DESKTOP_SYSTEMS.find(
    ({ agent, platform }) => agent.test(signals.userAgent) || platform.test(signals.platform),
  );
  return system?.name ?? "unknown";
}

function guessEngine(userAgent: string) {
  // WebKit user agents also say "like Gecko", so this has to be asked before Gecko.
  if (/applewebkit/i.test(userAgent)) return "webkit";
  return /gecko/i.test(userAgent) ? "gecko" : "unknown";
}

function classifyDevice(signals: EnvironmentSignals) {
  // A width of 0 tells nothing about the screen; without the check for it, a coarse pointer alone
  // would make the device mobile.
  const isTouchScreenUpTo = (px: number) => isCoarse(signals) && signals.innerWidth > 0 && signals.innerWidth <= px;
  const isAndroidPhone = isAndroid(signals) && /mobile/i.test(signals.userAgent);
  // Mobile is settled before tablet, so an iPad in a window of 500 pixels with a coarse pointer is
  // mobile. An iPhone, or an Android device whose user agent says "Mobile", is mobile at any
  // width.
  if (isIphone(signals) || isAndroidPhone || isTouchScreenUpTo(MOBILE_MAX_WIDTH_PX)) return "mobile";
  if (isIpad(signals) || isAndroid(signals) || isTouchScreenUpTo(TABLET_MAX_WIDTH_PX)) return "tablet";
  return "desktop";
}

function classifyDisplay({ fullscreen, standalone }: EnvironmentSignals) {
  // Both flags can be set at once, when an installed app goes full screen; full screen then wins.
  if (fullscreen) return "fullscreen";
  return standalone ? "standalone" : "browser";
}
