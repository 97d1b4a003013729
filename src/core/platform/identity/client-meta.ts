/*
 * Gathers ids, display mode, system, shell and browser facts into one object that describes the
 * client. Each call reads them anew, except for the time zone, which is cached here, and the run
 * id, which is fixed per page load. The shell's fields are merged in as a group and are absent
 * outside a native app.
 */
import type { ClientMeta } from "../../model/frames/account-frames";
import { asText } from "../../readers";
import { getUserAgent, isHomeScreenApp, readNavigatorHint } from "../device/device-traits";
import { matchesMedia } from "../device/media-query";
import { getPushPermission, isPushSupported } from "../device/push-support";
import { getNativeAppVersion, getNativePlatform, isNativePlatform } from "../shells/native-shell";
import { CLIENT_VERSION, readActiveBuildId } from "../updates/build-id";
import { getDeviceId, getInstanceId, getRunId } from "./client-ids";

const MAX_BUILD_ID_LENGTH = 80;
const INSTALLED_DISPLAY_MODES = ["standalone", "minimal-ui", "fullscreen"] as const;

/** In order: Android also calls itself Linux, and iOS "like Mac OS X". */
const OS_SIGNS = [
  ["android", /android/i],
  ["ios", /iphone|ipad|ipod/i],
  ["windows", /windows/i],
  ["macos", /mac os|macintosh/i],
  ["linux", /linux/i],
] as const;

/** How this client describes itself to the server and in diagnostics. What cannot be read stays undefined. */
export function getClientMeta(): ClientMeta {
  return {
    device_id: getDeviceId(),
    run_id: getRunId(),
    instance_id: getInstanceId(),
    display_mode: getDisplayMode(),
    os: getOsFamily(),
    ...describeNativeShell(),
    build_id: readActiveBuildId(CLIENT_VERSION)?.slice(0, MAX_BUILD_ID_LENGTH),
    ua: getUserAgent() || undefined,
    lang: asText(readNavigatorHint("language")) || undefined,
    tz: getTimeZone(),
    push_supported: isPushSupported(),
    push_permission: getPushPermission(),
  };
}

/**
 * From the most specific sign to the most general: a native shell counts as "native" whatever
 * display mode its web view reports, and the iOS home screen flag settles the matter before media
 * queries are asked.
 */
function getDisplayMode() {
  if (isNativePlatform()) return "native";
  if (isHomeScreenApp()) return "standalone";
  return INSTALLED_DISPLAY_MODES.find((mode) => matchesMedia(`(display-mode: ${mode})`)) ?? "browser";
}

function getOsFamily() {
  const userAgent = getUserAgent();
  return OS_SIGNS.find(([, sign]) => sign.test(userAgent))?.[0] ?? "unknown";
}

/**
 * Both a platform name and a positive native check are needed, else no field is added. Android
 * alone gets its own surface and the app's version; any other platform, such as "ios", is reported
 * with the surface "native".
 */
function describeNativeShell(): Partial<ClientMeta> {
  const platform = getNativePlatform();
  if (!platform || !isNativePlatform()) return {};
  if (platform !== "android") return { native_platform: platform, client_surface: "native" };
  const { versionName, versionCode } = getNativeAppVersion();
  return {
    native_platform: platform,
    client_surface: "android",
    app_version_name: versionName,
    app_version_code: versionCode,
  };
}

let knownZone: { name: string | undefined; offset: number } | undefined;

/** Asked at every sign-in, and slow to find out, so the zone is looked up again only when the clock has moved. */
function getTimeZone(): string | undefined {
  const offset = new Date().getTimezoneOffset();
  // At the first call nothing is known, so the offsets differ and the zone is read. In Berlin the
  // offset goes from -60 to -120 in spring, which causes one more lookup. A failed lookup is kept
  // too, as an undefined name, until the offset changes.
  if (knownZone?.offset !== offset) knownZone = { name: readTimeZone(), offset };
  return knownZone.name;
}

function readTimeZone(): string | undefined {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone;
  } catch {
    return undefined;
  }
}
