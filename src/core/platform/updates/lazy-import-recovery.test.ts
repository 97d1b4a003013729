/*
 * Feeds load errors to the recovery with a fake location and checks when it reloads, what it
 * leaves in the tab's storage, and that a declined reload is still reported.
 */
import { expect, test, vi } from "vitest";
import { blockStorage, fakeDevice, fakeLocation } from "../../../testing/fakes/fake-device";
import { markUnsavedForm } from "../../dom/fields/unsaved-form";
import { recoverFromLazyImportError } from "./lazy-import-recovery";
import { protectLiveWork } from "./live-work";
import { setReloadFlush } from "./reload";
import { setStabilityHold } from "./stability-hold";

const FETCH_ERROR = new TypeError("Failed to fetch dynamically imported module");

test("a failed module saves the user's work and reloads, once per tab", () => {
  const { reload } = fakeLocation("https://chat.test/#fragment");
  const flush = vi.fn();
  setReloadFlush(flush);
  const errors = [new Error("a bug"), FETCH_ERROR, FETCH_ERROR];
  // The plain bug is not a failed fetch. The first FETCH_ERROR stores the tab's mark and reloads;
  // the second finds that mark and is refused.
  expect(errors.map((error) => recoverFromLazyImportError(error))).toEqual([false, true, false]);
  expect(reload).toHaveBeenCalledOnce();
  expect(flush).toHaveBeenCalledBefore(reload);
  expect(["tolvira_updating", "tolvira_force_recover"].map((key) => sessionStorage.getItem(key))).toEqual(["1", "1"]);
});

// The probe for a call answers true just once because probes stay registered: one that kept
// answering true would also stop the reload in the storage case, and hide whether blocked storage
// does so by itself.
test.each([
  ["offline", () => fakeDevice({ onLine: false })],
  ["during a stability hold", () => setStabilityHold("file_download_failed")],
  ["during a call or a recording", () => protectLiveWork(vi.fn().mockReturnValueOnce(true))],
  [
    "over a form that is not saved",
    () => markUnsavedForm(document.body.appendChild(document.createElement("form")), true),
  ],
  ["when the tab could not remember it", blockStorage],
])("%s the failure is reported without a reload", (_, arrange) => {
  const { reload } = fakeLocation("https://chat.test/");
  const onError = vi.fn();
  window.addEventListener("tolvira:pwa-sw-error", onError, { once: true });
  arrange();
  expect(recoverFromLazyImportError(FETCH_ERROR, "menu")).toBe(false);
  expect(reload).not.toHaveBeenCalled();
  expect(onError.mock.lastCall?.[0].detail).toEqual({ error: `lazy_import:menu:TypeError: ${FETCH_ERROR.message}` });
});
