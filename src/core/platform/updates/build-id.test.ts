/*
 * Checks how build ids are split and compared, and how the stored active id gives way to another
 * client version.
 */
import { expect, test } from "vitest";
import { isNewerBuild, parseBuildId, resolveClientBuildId, setActiveBuildId } from "./build-id";

const BUILD = "1.0-5b8e1ccd4f3e";

test.each([
  ["1.0-rc-5B8E1CCD4F3E", { version: "1.0-rc", build: "5b8e1ccd4f3e" }],
  ["1.0-5b8e", { version: "1.0-5b8e", build: null }],
  ["-5b8e1ccd4f3e", { version: "", build: "5b8e1ccd4f3e" }],
])("%s is parsed", (id, parts) => {
  expect(parseBuildId(id)).toEqual(parts);
});

test.each([
  ["1.0", BUILD, true],
  [BUILD, "1.0-000000000000", true],
  [BUILD, "0.9", true],
  [BUILD, BUILD.toUpperCase(), false],
  [BUILD, "1.0", false],
  ["", BUILD, false],
])("running %j, %j is an update: %s", (current, candidate, expected) => {
  expect(isNewerBuild(current, candidate)).toBe(expected);
});

test("the active build is forgotten once another version has run", () => {
  setActiveBuildId(BUILD);
  setActiveBuildId("-000000000000");
  // The id without a version was not stored, so 1.0 still finds BUILD. Asking as 1.1 removes it,
  // and 1.0 then gets its bare version back.
  expect(["1.0", "1.1", "1.0"].map(resolveClientBuildId)).toEqual([BUILD, "1.1", "1.0"]);
});
