/*
 * Runs the choice of files to copy through four kinds of device.
 */
import { expect, test } from "vitest";
import { MIB } from "../../core/units";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { filesToCopy } from "./chosen-files";

const TOUCH = ["(pointer: coarse)"];

test.each([
  ["a computer, as many as fit into its memory", USER_AGENTS.mac, [], [40, 20]],
  ["an Android phone, each that is not too large", USER_AGENTS.android, TOUCH, [40, 30, 20]],
  ["an Android tablet with a mouse, the same", USER_AGENTS.android, [], [40, 30, 20]],
  ["an iPhone, none", USER_AGENTS.iphone, TOUCH, []],
])("of the files chosen on %s, are copied", (_, userAgent, queries, copied) => {
  fakeDevice({ userAgent }, queries);
  // Only the size is faked, so no file of 40 MiB has to be built. Of the 64 MiB that a computer
  // may fill, 40 leaves 24, so 30 is passed over and 20 still fits.
  const files = [40, 30, 20, 65].map((size) => Object.defineProperty(new File([], ""), "size", { value: size * MIB }));
  expect(filesToCopy(files).map(({ size }) => size / MIB)).toEqual(copied);
});
