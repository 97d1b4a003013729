import { DEFAULT_PUBLIC_BASE_URL, getPublicBaseUrl } from "../network/endpoints";

const APK_PATH = "downloads/android/tolvira-android-debug.apk";

/** Where the Android shell gets its next release. */
export function buildAndroidApkUrl(): string {
  return (getPublicBaseUrl() || DEFAULT_PUBLIC_BASE_URL) + APK_PATH;
}
