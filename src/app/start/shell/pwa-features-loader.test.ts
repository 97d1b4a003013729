/*
 * Gives the loader a share, a notification click and an install offer ahead of its import, then
 * loads the features and checks what came through.
 */
import { expect, test, vi } from "vitest";
import { dispatchPwaEvent } from "../../../core/platform/service-worker/window-events";
import { signedInStore } from "../../../testing/app-store";
import { fakeServiceWorker } from "../../../testing/fakes/fake-service-worker";
import { createPwaFeaturesLoader } from "./pwa-features-loader";

test("whatever happens before the features have loaded reaches them once", async () => {
  const { controller } = fakeServiceWorker({});
  // A second push target waits in the address, beside a parameter and a hash that must survive its
  // removal.
  history.replaceState(null, "", "/?a=1&push_room=b-5&push_from=7#top");
  const input = document.createElement("textarea");
  const [showToast, selectTarget] = [vi.fn(), vi.fn()];
  const loader = createPwaFeaturesLoader({
    store: signedInStore({ notifySoundEnabled: false }),
    input,
    showToast,
    selectTarget,
    setComposerText(text) {
      input.value = text;
    },
    wantFileSendModal: () => () => true,
    send: () => true,
    setPage: () => {},
  });

  dispatchPwaEvent("tolvira:pwa-share", { text: "рано" });
  dispatchPwaEvent("tolvira:pwa-notification-click", { room: "g-1", from: "7" });
  const offer = new Event("beforeinstallprompt", { cancelable: true });
  window.dispatchEvent(Object.assign(offer, { prompt: () => {}, userChoice: Promise.resolve() }));
  // Already prevented, so the loader itself caught the offer.
  expect(offer.defaultPrevented).toBe(true);
  // This call starts the load but is refused, not kept: its text must not turn up in the input
  // below.
  expect(loader.pwaShareFeature.tryAppendShareTextToSelected("не сейчас")).toBe(false);
  // Waits for the load, which replays the recorded events before it ends.
  await loader.enablePush();

  expect(input.value).toBe("рано");
  expect(selectTarget.mock.calls.flat()).toEqual([
    { kind: "group", id: "g-1" },
    { kind: "board", id: "b-5" },
  ]);
  expect(location.search + location.hash).toBe("?a=1#top");
  expect(showToast).toHaveBeenCalledWith("Установить «Толвиру» как приложение?", expect.anything());
  // Sound is off in the store, so the worker is told `silent: true` without the test asking for a
  // sync.
  expect(controller.postMessage).toHaveBeenCalledWith({ type: "PWA_NOTIFY_PREFS", prefs: { silent: true } }, []);
});
