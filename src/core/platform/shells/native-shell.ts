import { type Bridge, callBridge, readBridge } from "./bridge-access";

/** The scheme under which the native runtime serves the bundled page. */
const NATIVE_SCHEME = "tolvira:";
const NATIVE_PLATFORMS = ["android", "ios"];

/** The native runtime answers two questions: `getPlatform()` and `isNative()`. */
function getNativeRuntime(): Bridge | null {
  return readBridge(globalThis, "tolviraRuntime");
}

/** The runtime's platform name in lower case; empty outside the native shell. */
export function getNativePlatform(): string {
  const name = callBridge(getNativeRuntime(), "getPlatform");
  return typeof name === "string" ? name.trim().toLowerCase() : "";
}

export function isNativePlatform(): boolean {
  const runtime = getNativeRuntime();
  if (!runtime) return false;
  const verdict = callBridge(runtime, "isNative");
  if (verdict !== undefined) return Boolean(verdict);
  return NATIVE_PLATFORMS.includes(getNativePlatform()) || location.protocol === NATIVE_SCHEME;
}

export function isAndroidShell(): boolean {
  return isNativePlatform() && getNativePlatform() === "android";
}

export function getNativeConfig(): Bridge {
  return readBridge(readBridge(globalThis, "tolviraNative"), "config") ?? {};
}

/** The Android shell release that this client is bundled with. */
export function getNativeAppVersion(): { versionName: string; versionCode: number } {
  return { versionName: "1.0.16", versionCode: 17 };
}
