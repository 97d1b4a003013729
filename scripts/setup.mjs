// Runs before the npm commands, with nothing but Node: installs what is missing or stale.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { ensureBrowsers } from "./browsers.mjs";

const STAMP_FILE = "node_modules/.installed-lock";

function ensurePackages() {
  const stamp = createHash("sha256").update(readFileSync("package-lock.json")).digest("hex");
  if (existsSync(STAMP_FILE) && readFileSync(STAMP_FILE, "utf8") === stamp) return;
  // The commands run this silently, and npm passes that on to the install.
  console.log("Installing the packages…");
  const { status } = spawnSync("npm ci --include=dev --no-audit --no-fund", { shell: true, stdio: "inherit" });
  if (status !== 0) process.exit(status ?? 1);
  writeFileSync(STAMP_FILE, stamp);
}

ensurePackages();
ensureBrowsers(process.argv);
