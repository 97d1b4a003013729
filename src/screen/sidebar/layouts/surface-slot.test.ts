import { expect, test, vi } from "vitest";
import { createSurfaceSlot } from "./surface-slot";

test("a failed load says so, is not repeated by itself, and is tried again by the next pass", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const fetchSurface = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue("surface");
  const onLoaded = vi.fn();
  const slot = createSurfaceSlot({ fetchSurface, onLoaded, className: "x", loadingText: "Ждём", failureText: "Сбой" });

  expect([slot.get(), slot.get()]).toEqual([null, null]);
  const placeholder = slot.renderPlaceholder(" (каналы)");
  await vi.waitFor(() => expect(placeholder.textContent).toBe("Сбой (каналы)"));
  expect(fetchSurface).toHaveBeenCalledOnce();

  slot.get();
  await vi.waitFor(() => expect(onLoaded).toHaveBeenCalledOnce());
  expect(slot.get()).toBe("surface");
});
