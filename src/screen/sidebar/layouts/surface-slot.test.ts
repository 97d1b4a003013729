/*
 * Checks that a slot goes from loading through failure to the loaded surface with no help but its
 * own redraws.
 */
import { expect, test, vi } from "vitest";
import { createSurfaceSlot } from "./surface-slot";

test("a failed load says so, and is tried again while the surface is still drawn", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const fetchSurface = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue("surface");
  // A Set keeps first appearances in order, so extra redraws with the same text do not upset the
  // check.
  const drawn = new Set();
  const slot = createSurfaceSlot({ fetchSurface, redraw, className: "x", loadingText: "Ждём", failureText: "Сбой" });
  function redraw(): void {
    drawn.add(slot.get() ?? slot.renderPlaceholder(" (каналы)").textContent);
  }

  redraw();
  await vi.runAllTimersAsync();
  expect([...drawn]).toEqual(["Ждём (каналы)", "Сбой (каналы)", "surface"]);
});
