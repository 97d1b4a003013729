/*
 * Follows one surface through a failed load and a successful retry, with fake timers to run
 * through the waiting.
 */
import { expect, test, vi } from "vitest";
import { createSurface } from "./surfaces";

test("a surface shows that it failed to load, and draws the latest request once it has loaded", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
  const fetchModule = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue("module");
  const surface = createSurface<string>(fetchModule);
  const gone = document.createElement("div");
  const shown: string[] = [];
  const parts = (name: string) => ({
    draw: (module: string) => void shown.push(`${name}: ${module}`),
    drawStandIn: (failed: boolean) => void shown.push(`${name}: ${failed ? "failed" : "loading"}`),
  });

  surface.mount(gone, parts("gone"));
  surface.mount(document.body, parts("first"));
  surface.mount(document.body, parts("latest"));
  await vi.runAllTimersAsync();
  // The stand-in is asked for again when the next attempt begins.
  const latest = ["latest: loading", "latest: failed", "latest: failed", "latest: module"];
  // "first" is not heard of again, because "latest" replaced it as the request for the same
  // element.
  expect(shown).toEqual(["gone: loading", "first: loading", ...latest]);
  expect(surface.isPending()).toBe(false);
});
