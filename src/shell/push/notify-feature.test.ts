import { test, vi } from "vitest";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice } from "../../testing/fakes/fake-device";
import { createPwaNotifyFeature } from "./notify-feature";

// An unhandled rejection fails the run.
test("a browser that offers workers and then refuses them causes no error", async () => {
  const refusal = new DOMException("The operation is insecure.", "SecurityError");
  fakeDevice({ serviceWorker: { controller: null, ready: Promise.reject(refusal) } });
  const options = { store: signedInStore(), setPage: vi.fn(), selectTarget: vi.fn() };
  createPwaNotifyFeature(options).syncNotifyPrefsToServiceWorker();
});
