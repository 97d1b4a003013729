/*
 * Runs the cleanup in a browser and in both shells against fake registrations and caches, and
 * checks that a shell loses the worker and its shell cache while downloaded files stay.
 */
import { expect, test, vi } from "vitest";
import { fakeAndroidShell, fakeDevice } from "../../../testing/fakes/fake-device";
import { cleanupServiceWorkerWhenUnsupported } from "./service-worker-support";

const FILES = "tolvira_file_blob_cache_v1";
const SHELL = "tolvira-web-cache-runtime";

test.each([
  ["a browser keeps its worker", () => {}, 0, [SHELL, FILES]],
  ["the Android shell drops the worker but not the files", fakeAndroidShell, 1, [FILES]],
  ["the desktop shell does the same", () => vi.stubGlobal("tolviraDesktop", {}), 1, [FILES]],
])("%s", async (_, arrange, unregistered, kept) => {
  const names = new Set([SHELL, FILES]);
  // Each unregistering is refused, so the shell rows also prove that the caches are still deleted
  // after such a failure.
  const unregister = vi.fn(() => Promise.reject(new Error("refused")));
  fakeDevice({ serviceWorker: { getRegistrations: async () => [{ unregister }] } });
  vi.stubGlobal("caches", { keys: async () => [...names], delete: async (name: string) => names.delete(name) });
  arrange();
  await cleanupServiceWorkerWhenUnsupported();
  expect(unregister).toHaveBeenCalledTimes(unregistered);
  expect([...names]).toEqual(kept);
});
