/*
 * Checks how addresses are matched with their tokens and resolved. The registry belongs to the
 * module, so tokens registered by one test are still there in the next.
 */
import { expect, test, vi } from "vitest";
import { getPublicBaseUrl } from "../../../core/platform/network/endpoints";
import { authorizeFileUrl, registerFileUrlToken } from "./file-urls";

test.each([
  ["https://h/a", "https://h/a?t=1", "https://h/a"],
  ["https://h/b?token=x&v=1", "https://h/b?token=x&v=1", "https://h/b?v=1"],
  ["https://h/c?sig=a%20b/c:d&t=1", "https://h/c?sig=a%20b/c:d", "https://h/c?sig=a%20b/c:d"],
  ["/d", `${location.origin}/d`, `${location.origin}/d`],
])("the token of %s is found for %s, which is requested as %s", (registered, asked, url) => {
  registerFileUrlToken(registered, "secret");
  expect(authorizeFileUrl(asked)).toEqual({ url, headers: { Authorization: "Bearer secret" } });
});

test("a token goes to no other address, and the oldest of 513 is forgotten", () => {
  // The loop fills the registry to its limit of 512 and pushes out the rows' tokens from the test
  // above. Renewing /0 makes it the newest entry, so the 513th address, /512, pushes out /1. The
  // token of /2 remains, but another query makes another address.
  for (let index = 0; index < 512; index++) registerFileUrlToken(`https://h/${index}`, "secret");
  registerFileUrlToken("https://h/0", "renewed");
  registerFileUrlToken("https://h/512", "secret");
  expect(authorizeFileUrl("https://h/0").headers).toEqual({ Authorization: "Bearer renewed" });
  expect(authorizeFileUrl("https://h/1").headers).toEqual({});
  expect(authorizeFileUrl("https://h/2?other=1").headers).toEqual({});
});

test("a page opened from a file resolves addresses against the public server", () => {
  vi.stubGlobal("location", new URL("file:///app/index.html"));
  expect(authorizeFileUrl("/files/a").url).toBe(new URL("/files/a", getPublicBaseUrl() || "http://localhost/").href);
});
