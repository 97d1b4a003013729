/**
 * Gives TypeScript callers, such as the Playwright configuration, the script's types.
 */
type BrowserName = "chromium" | "firefox";

export function findBrowser(name: BrowserName): string | undefined;
export function ensureBrowsers(commandLine: string[]): void;
