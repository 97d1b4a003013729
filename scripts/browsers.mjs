import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const BROWSERS = {
  chromium: {
    setting: "CHROMIUM_PATH",
    programs: ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"],
    debianPackages: "chromium fonts-noto-color-emoji",
    otherInstall: "npx playwright install --no-shell chromium",
  },
  firefox: {
    setting: "FIREFOX_PATH",
    programs: ["firefox", "firefox-esr"],
    debianPackages: "firefox-esr",
  },
};

/** The browser named by its setting or found on PATH. Without Chromium, Playwright looks for its own. */
export function findBrowser(name) {
  const { setting, programs } = BROWSERS[name];
  const folders = (process.env.PATH ?? "").split(delimiter);
  const onPath = programs.flatMap((program) => folders.map((folder) => join(folder, program)));
  return process.env[setting] || onPath.find((path) => existsSync(path));
}

const succeeds = (command) => spawnSync(command, { shell: true, stdio: "inherit" }).status === 0;

/** Installs each browser that the command line names, as in `--firefox`, and that is missing. */
export function ensureBrowsers(commandLine) {
  for (const [name, { setting, debianPackages, otherInstall }] of Object.entries(BROWSERS)) {
    if (!commandLine.includes(`--${name}`) || findBrowser(name)) continue;
    const isRoot = process.getuid?.() === 0;
    if (isRoot && succeeds(`apt-get update -qq && apt-get install -y -qq ${debianPackages}`)) continue;
    if (otherInstall && succeeds(otherInstall)) continue;
    console.error(`These browser tests need ${name}. Install it, or set ${setting} to its program.`);
    process.exit(1);
  }
}
