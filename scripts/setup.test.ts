// @vitest-environment node
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { expect, onTestFinished, test } from "vitest";

const SETUP = resolve("scripts/setup.mjs");
const PACKAGE = "node_modules/unpublished-example";
const OTHER_SYSTEM = { "node_modules/other-system": { version: "1.0.0", optional: true } };

/** Runs without a network, and silently, as the npm commands do. */
function setUp(installed: string | null) {
  const cwd = mkdtempSync(join(tmpdir(), "setup-"));
  onTestFinished(() => rmSync(cwd, { recursive: true, maxRetries: 3 }));
  const write = (path: string, value: object) => writeFileSync(join(cwd, path), JSON.stringify(value));
  const project = { name: "project", dependencies: { "unpublished-example": "2.0.0" } };
  write("package.json", project);
  const packages = { "": project, [PACKAGE]: { version: "2.0.0" }, ...OTHER_SYSTEM };
  write("package-lock.json", { lockfileVersion: 3, packages });
  mkdirSync(join(cwd, PACKAGE), { recursive: true });
  if (installed) write("node_modules/.package-lock.json", { packages: { [PACKAGE]: { version: installed } } });

  const env = { ...process.env, npm_config_offline: "true", npm_config_loglevel: "silent" };
  const { status, stderr } = spawnSync(process.execPath, [SETUP], { cwd, env, encoding: "utf8" });
  return { status, reason: /ENOTCACHED/.exec(stderr)?.[0], isKept: existsSync(join(cwd, PACKAGE)) };
}

test.each([
  ["is complete", "2.0.0", { status: 0, isKept: true }],
  ["is stale", "1.0.0", { status: 1, isKept: true, reason: "ENOTCACHED" }],
  ["broke off", null, { status: 1, reason: "ENOTCACHED" }],
])("without a network, an install that %s", { timeout: 30_000 }, (_, installed, outcome) => {
  expect(setUp(installed)).toMatchObject(outcome);
});
