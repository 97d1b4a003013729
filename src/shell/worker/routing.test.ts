// @vitest-environment node
import { expect, test } from "vitest";
import { chooseRoute, isCacheableResponse } from "./routing";

const ORIGIN = "https://app.test";

// The order of the checks shows here. Another origin is left alone even for a share, a share needs
// POST while the rest need GET, and a stream is recognised before a navigation, although the
// browser navigates to it.
test.each([
  ["GET", "navigate", "/?push_room=b-1", "navigation"],
  ["GET", "navigate", "/any/other/path", "navigation"],
  ["GET", "navigate", "/downloads/tolvira.apk", null],
  ["GET", "navigate", "/labs/ios-input-assistant", null],
  ["GET", "navigate", "/ios-input-lab.html", null],
  ["POST", "navigate", "/SHARE", "share"],
  ["GET", "navigate", "/share/", null],
  ["POST", "navigate", "https://other.test/share/", null],
  ["GET", "navigate", "/__tolvira_stream__/files/f%201?sid=1", "stream"],
  ["POST", "cors", "/__tolvira_stream__/files/f1?sid=1", null],
  ["GET", "cors", "/sw.js?ts=1", "asset"],
  ["GET", "cors", "/skins/skins.json", "asset"],
  ["GET", "no-cors", "/pictures/a.JPEG", "asset"],
  ["PUT", "cors", "/assets/a.js", null],
  ["GET", "cors", "/api/list.json", null],
] as const)("%s (%s) of %s is answered by %s", (method, mode, address, route) => {
  // A full address keeps its own origin; the others are resolved against the app's.
  const url = new URL(address, ORIGIN).href;
  expect(chooseRoute({ url, method, mode, destination: "" }, ORIGIN)).toBe(route);
});

// The limit of 8 MiB, 8388608 bytes, is itself allowed. A response without a Content-Length counts
// as 0 and passes. Directives are matched in either case, so "Private" forbids caching too.
test.each<[ResponseInit, boolean]>([
  [{}, true],
  [{ headers: { "Content-Length": "8388608" } }, true],
  [{ headers: { "Content-Length": "8388609" } }, false],
  [{ headers: { "Cache-Control": "max-age=60, Private" } }, false],
  [{ headers: { "Cache-Control": "no-store" } }, false],
  [{ status: 404 }, false],
  [{ headers: { "Content-Type": "text/html; charset=utf-8" } }, false],
])("a response with %j may be cached: %s", (init, cacheable) => {
  expect(isCacheableResponse(new Response("", init))).toBe(cacheable);
});
