// @vitest-environment node
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { stampBuild } from "./stamp-build.ts";

/**
 * The icon is named in a link, an image and the manifest, to show which references get the id.
 */
const SITE = {
  "index.html": '<link rel="icon" href="./icons/icon.svg" /><img src="./icons/icon.svg" />',
  "manifest.webmanifest": '{ "icons": [{ "src": "./icons/icon.svg" }] }',
  "icons/icon.svg": "<svg/>",
  "assets/lazy-1.js": "",
  "labs/ios-input-assistant.html": "",
};

/**
 * Writes the site, with any changed files, to a fresh temporary folder and stamps it there. The
 * folder is removed when the calling test finishes.
 */
function build(changes: Record<string, string> = {}, workerCode = "start();") {
  const directory = mkdtempSync(join(tmpdir(), "tolvira-build-"));
  onTestFinished(() => rmSync(directory, { recursive: true, maxRetries: 3 }));
  for (const [path, content] of Object.entries({ ...SITE, ...changes })) {
    mkdirSync(dirname(join(directory, path)), { recursive: true });
    writeFileSync(join(directory, path), content);
  }
  const id = stampBuild(directory, "1.2.3", workerCode);
  return { id, read: (path: string) => readFileSync(join(directory, path), "utf8") };
}

test("the id follows the content of the site and of the worker", () => {
  const { id } = build();
  expect(id).toMatch(/^1\.2\.3-[0-9a-f]{12}$/);
  // The second build is in another folder, so the id can't depend on where the site lies.
  expect(build().id).toBe(id);
  expect(build({ "icons/icon.svg": "<svg />" }).id).not.toBe(id);
  expect(build({}, "restart();").id).not.toBe(id);
});

test("the worker, the page's links and the manifest carry the id, and the app shell is precached", () => {
  const { id, read } = build();
  // The link gets the id as a query, while the image with the same address stays as it was.
  expect(read("index.html")).toBe(`<link rel="icon" href="./icons/icon.svg?v=${id}" /><img src="./icons/icon.svg" />`);
  expect(read("manifest.webmanifest")).toContain(`"./icons/icon.svg?v=${id}"`);
  expect(read("sw.js")).toContain(`BUILD_ID = "${id}"`);
  // Collects every quoted path from the worker. The list is in order, names the icon without the
  // id, and leaves out the labs page and the worker itself.
  expect(read("sw.js").match(/\.\/[^"]+/g)).toEqual([
    "./assets/lazy-1.js",
    "./icons/icon.svg",
    "./index.html",
    "./manifest.webmanifest",
  ]);
});
