/*
 * Checks that a kept click survives an overlapping look and is handed out once.
 */
import { expect, test } from "vitest";
import { stubResponseCache } from "../../../testing/fakes/fake-response-cache";
import { keepClick, takeKeptClick } from "./kept-click";

test("a click that comes while the page looks for one is there at its next look, and then no more", async () => {
  stubResponseCache();
  // Not awaited, so the click is written while this look is still reading.
  const look = takeKeptClick();
  await keepClick({ from: "7" });
  expect([await look, await takeKeptClick(), await takeKeptClick()]).toEqual([null, { from: "7" }, null]);
});
