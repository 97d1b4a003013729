import { expect, test, vi } from "vitest";
import { createSurface } from "./surfaces";

const settle = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  [true, ["loading", "failed", "failed", "drawn"]],
  [false, ["loading", "failed", "failed", "failed"]],
])("after a failed load a surface with retries: %s shows %j", async (retries, expected) => {
  vi.spyOn(console, "warn").mockReturnValue();
  const fetchModule = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue("drawn");
  const surface = createSurface<string>(fetchModule, { retries });
  const shown: string[] = [];
  const draw = (text: string) => void shown.push(text);

  for (const _attempt of [1, 2]) {
    surface.mount(document.body, { draw, drawStandIn: (failed) => draw(failed ? "failed" : "loading") });
    await settle();
  }
  expect(shown).toEqual(expected);
});

test("a late surface does not draw into an element that has left the page", async () => {
  const draw = vi.fn();
  createSurface(async () => "module", { retries: true }).mount(document.createElement("div"), { draw });
  await settle();
  expect(draw).not.toHaveBeenCalled();
});
