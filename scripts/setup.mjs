// Runs before the npm commands, with nothing but Node: installs what is missing or stale.
import { spawnSync } from "node:child_process";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { ensureBrowsers } from "./browsers.mjs";

/** npm writes this list of what it has installed last, so there is none after an install that broke off. */
const INSTALLED_FILE = "node_modules/.package-lock.json";

const { platform, arch, report } = process;
const LIBC = report.getReport().header.glibcVersionRuntime ? "glibc" : "musl";

const readPackages = (lockFile) => JSON.parse(readFileSync(lockFile, "utf8")).packages;

function readInstalled() {
  try {
    return readPackages(INSTALLED_FILE);
  } catch {
    return null;
  }
}

/** Some tools have a part for each system, and need theirs. To npm it is optional, also when it can't be fetched. */
function isNeeded({ optional, os, cpu, libc = [LIBC] }) {
  return !optional || (os?.includes(platform) && cpu?.includes(arch) && libc.includes(LIBC));
}

function ensurePackages() {
  const installed = readInstalled();
  const { "": _project, ...wanted } = readPackages("package-lock.json");
  const isMissing = ([path, entry]) => (installed[path] ? installed[path].version !== entry.version : isNeeded(entry));
  if (installed && !Object.entries(wanted).some(isMissing)) return;

  console.log("Installing the packages…");
  // `npm ci` begins by removing all packages, and `npm install` keeps them if there is no network. But after it was
  // killed, it takes half a package for a whole one. So the list is away meanwhile, and the next try begins afresh.
  const command = installed ? "install --no-save --package-lock" : "ci";
  const list = installed && readFileSync(INSTALLED_FILE);
  rmSync(INSTALLED_FILE, { force: true });
  // The npm commands run this silently, and npm would pass that on: nobody would learn why it fails.
  const options = "--include=dev --no-audit --no-fund --loglevel=error";
  // `exec` leaves out the shell, which can pass off a killed npm as one that failed and has put everything back.
  const npm = platform === "win32" ? "npm" : "exec npm";
  const { status } = spawnSync(`${npm} ${command} ${options}`, { shell: true, stdio: "inherit" });
  if (status && list) writeFileSync(INSTALLED_FILE, list);
  // Some versions of npm call a broken install a success.
  if (status !== 0 || !readInstalled()) process.exit(status || 1);
}

ensurePackages();
ensureBrowsers(process.argv);
