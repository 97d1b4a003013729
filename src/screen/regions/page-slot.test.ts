/*
 * Follows one page slot through a failed load, a plain redraw and a second opening, with a loader
 * that rejects once and then delivers.
 */
import { expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { signedInState } from "../../testing/app-store";
import { createPageSlot } from "./page-slot";

test("a page that failed to load is tried at once when it is opened again, and is focused once when it arrives", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const host = buildElement("div");
  const page = { root: buildElement("div", {}, ["страница"]), update: vi.fn(), focus: vi.fn() };
  const loadPage = vi.fn(async () => page).mockRejectedValueOnce(new Error("offline"));
  const show = (opened: boolean) => slot.show(host, signedInState(), opened);
  const placeholder = { shellClass: "", textClass: "", loading: "ждём", failed: "не вышло" };
  // The redraw passes `false`, as a page arriving late is not a new visit by the user.
  const slot = createPageSlot({ loadPage, placeholder, takesFocus: true, redraw: () => show(false) });

  show(true);
  await vi.waitFor(() => expect(host.textContent).toBe("не вышло"));
  // A redraw without a new opening must not retry, hence still one call.
  show(false);
  expect(loadPage).toHaveBeenCalledOnce();

  show(true);
  expect(host.textContent).toBe("ждём");
  await vi.waitFor(() => expect(host.textContent).toBe("страница"));
  // One more draw with the page in place, to prove that the focus is not taken again.
  show(false);
  expect(page.focus).toHaveBeenCalledOnce();
});
