// Runs before the npm commands, with nothing but Node: installs what is missing or stale.
import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { ensureBrowsers } from "./browsers.mjs";

const readPackages = (lockFile) => JSON.parse(readFileSync(lockFile, "utf8")).packages;

/** What npm has installed. It writes this list last, so there is none after an install that broke off. */
function readInstalled() {
  try {
    return readPackages("node_modules/.package-lock.json");
  } catch {
    return null;
  }
}

/** The npm commands run this silently, and npm would pass that on: nobody would learn why it fails. */
function runNpm(command) {
  const { status } = spawnSync(`npm ${command} --loglevel=error`, { shell: true, stdio: "inherit" });
  if (status !== 0) process.exit(status ?? 1);
}

function ensurePackages() {
  const installed = readInstalled();
  const { "": _project, ...wanted } = readPackages("package-lock.json");
  // Optional packages are mostly meant for other systems, and left out.
  const missing = Object.entries(wanted).filter(([path, { version, optional }]) =>
    installed?.[path] ? installed[path].version !== version : !optional,
  );
  if (missing.length === 0) return;

  console.log("Installing the packages…");
  // `npm ci` begins by removing all packages. Fetching the new ones before that keeps the old ones without a network.
  const names = missing.map(([path, { version }]) => `${path.split("node_modules/").pop()}@${version}`);
  if (installed) runNpm(`cache add ${names.join(" ")}`);
  runNpm("ci --include=dev --no-audit --no-fund");
  // Some versions of npm call a broken install a success.
  if (!readInstalled()) process.exit(1);
}

ensurePackages();
ensureBrowsers(process.argv);
