import { vi } from "vitest";

export const USER_AGENTS = {
  iphone: "Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148 Safari/604.1",
  mac: "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/17.0 Safari/605.1.15",
  android: "Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 Chrome/120.0 Mobile Safari/537.36",
  windows: "Mozilla/5.0 (Windows NT 10.0) AppleWebKit/537.36 Chrome/120.0 Safari/537.36",
};

/** Replaces `navigator` by the given members, and lets exactly the listed media queries match. */
export function fakeDevice(members: object, matchingQueries: readonly string[] = []): void {
  vi.stubGlobal("navigator", { onLine: true, ...members });
  vi.stubGlobal("matchMedia", (query: string) => ({ matches: matchingQueries.includes(query) }));
}

/** Puts the page at an address, and records its attempts to leave. */
export function fakeLocation(href: string) {
  const location = Object.assign(new URL(href), { reload: vi.fn(), replace: vi.fn(), assign: vi.fn() });
  vi.stubGlobal("location", location);
  return location;
}

export function fakeAndroidShell(config: unknown = {}): void {
  vi.stubGlobal("tolviraRuntime", { getPlatform: () => "android", isNative: () => true });
  vi.stubGlobal("tolviraNative", { config });
}

/** Makes both storage areas refuse everything, as blocked cookies do. */
export function blockStorage(): void {
  vi.stubGlobal("localStorage", undefined);
  vi.stubGlobal("sessionStorage", undefined);
}
