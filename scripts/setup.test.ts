// @vitest-environment node
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join, resolve } from "node:path";
import { expect, onTestFinished, test } from "vitest";

const SETUP = resolve("scripts/setup.mjs");
const PACKAGE = "node_modules/unpublished-example";
/**
 * The lock file lists both parts as optional. Only the second matches this system, so only its
 * absence makes an install incomplete.
 */
const [OTHER_PART, OWN_PART] = ["node_modules/part-for-another-system", "node_modules/part-for-this-system"];
const part = (os: string) => ({ version: "1.0.0", optional: true, os: [os], cpu: [process.arch] });

/** Runs without a network, and silently, as the npm commands do. */
function setUp(installed: Record<string, string> | null, npm?: string) {
  const cwd = mkdtempSync(join(tmpdir(), "setup-"));
  onTestFinished(() => rmSync(cwd, { recursive: true, maxRetries: 3 }));
  const write = (path: string, value: object) => writeFileSync(join(cwd, path), JSON.stringify(value));
  const project = { name: "project", dependencies: { "unpublished-example": "2.0.0" } };
  write("package.json", project);
  const parts = { [OTHER_PART]: part("other"), [OWN_PART]: part(process.platform) };
  write("package-lock.json", {
    lockfileVersion: 3,
    packages: { "": project, [PACKAGE]: { version: "2.0.0" }, ...parts },
  });
  // The package's folder exists in each case, so isKept tells whether npm has removed it.
  mkdirSync(join(cwd, PACKAGE), { recursive: true });
  const list = Object.entries(installed ?? {}).map(([path, version]) => [path, { version }]);
  // Null stands for an install that broke off: the folder is there, but npm's list is not.
  if (installed) write("node_modules/.package-lock.json", { packages: Object.fromEntries(list) });
  if (npm) writeFileSync(join(cwd, "npm"), npm, { mode: 0o755 });

  // The temporary folder comes first on PATH, so a script written there as npm runs in place of
  // the real one. Without one, the real npm is found further on.
  const PATH = `${cwd}${delimiter}${process.env.PATH}`;
  const env = { ...process.env, PATH, npm_config_offline: "true", npm_config_loglevel: "silent" };
  const { status, stderr } = spawnSync(process.execPath, [SETUP], { cwd, env, encoding: "utf8" });
  const [isKept, isListed] = [PACKAGE, "node_modules/.package-lock.json"].map((path) => existsSync(join(cwd, path)));
  // The reason is npm's code for a package that is not in its cache while offline. It is undefined
  // if npm never got that far.
  return { status, reason: /ENOTCACHED/.exec(stderr)?.[0], isKept, isListed };
}

/**
 * The failed install must leave both the package and the list in place, so that the next run
 * starts from the same state.
 */
const KEPT = { status: 1, reason: "ENOTCACHED", isKept: true, isListed: true };

test.each([
  ["is complete", { [PACKAGE]: "2.0.0", [OWN_PART]: "1.0.0" }, { status: 0 }],
  ["is stale", { [PACKAGE]: "1.0.0", [OWN_PART]: "1.0.0" }, KEPT],
  ["lacks a tool's part for this system", { [PACKAGE]: "2.0.0" }, KEPT],
  ["broke off", null, { status: 1, reason: "ENOTCACHED", isListed: false }],
])("without a network, an install that %s", { timeout: 30_000 }, (_, installed, outcome) => {
  expect(setUp(installed)).toMatchObject(outcome);
});

test.skipIf(process.platform === "win32")("after an upgrade that the system killed, the next try begins afresh", () => {
  expect(setUp({ [PACKAGE]: "1.0.0" }, "#!/bin/sh\nkill -9 $$")).toMatchObject({ status: 1, isListed: false });
});
