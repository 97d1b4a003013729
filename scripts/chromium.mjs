/*
 * Finds a Chromium for the browser tests, or installs one: through apt for root, otherwise or
 * after a failure through Playwright.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** The browser named by CHROMIUM_PATH or found on PATH; undefined leaves the choice to Playwright. */
export function findChromium() {
  const folders = (process.env.PATH ?? "").split(delimiter);
  // Names outrank folders: with /a and /b on PATH, /b/chromium is tried before /a/google-chrome.
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  return process.env.CHROMIUM_PATH || onPath.find((path) => existsSync(path));
}

const succeeds = (command) => spawnSync(command, { shell: true, stdio: "inherit" }).status === 0;

export function ensureChromium() {
  if (findChromium()) return;
  // Windows has no getuid, so the optional call gives undefined there and apt is skipped.
  const isRoot = process.getuid?.() === 0;
  if (isRoot && succeeds("apt-get update -qq && apt-get install -y -qq chromium fonts-noto-color-emoji")) return;
  if (succeeds("npx playwright install chromium")) return;
  console.error("The browser tests need Chromium. Install it, or set CHROMIUM_PATH to a Chromium or Chrome binary.");
  process.exit(1);
}
