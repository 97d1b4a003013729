// @vitest-environment node
import { expect, test, vi } from "vitest";
import { takeKeptClick } from "../../core/platform/service-worker/kept-click";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { handleNotificationClick, handlePush } from "./notifications";

// Has to come before the imports, since a module may read `self` as it loads.
vi.hoisted(() => Object.assign(globalThis, { self: globalThis }));

/**
 * The handler looks at what `focus` resolves to, so the default is an object, which counts as
 * having come forward. A test passes its own function to refuse.
 */
const fakeWindow = (focus = async () => ({})) => ({ postMessage: vi.fn(), focus: vi.fn(focus) });

/**
 * Answers the `openWindow` mock, so that a test can check whether, and with what address, a new
 * window was asked for.
 */
async function click(data: unknown, windows: object[]) {
  const openWindow = vi.fn(async () => null);
  vi.stubGlobal("clients", { matchAll: async () => windows, openWindow });
  await handleNotificationClick({ data, close: () => {} });
  return openWindow;
}

// An iPhone can lose the message.
test("a click brings the latest window forward and shows the chat there, and in no other, and is kept", async () => {
  // The kept click needs a response cache, from which takeKeptClick reads it back below.
  stubResponseCache();
  const [latest, other] = [fakeWindow(), fakeWindow()];
  const openWindow = await click({ from: "7" }, [latest, other]);
  expect(latest.focus).toHaveBeenCalled();
  const payload = { from: "7", clickedAt: expect.any(Number) };
  expect(latest.postMessage).toHaveBeenCalledWith({ type: "PWA_NOTIFICATION_CLICK", payload });
  expect(await takeKeptClick()).toEqual(payload);
  for (const untouched of [other.focus, other.postMessage, openWindow]) expect(untouched).not.toHaveBeenCalled();
});

// The room is trimmed and its "&" escaped as %26, so it cannot begin another parameter. In the
// last row a window exists but refuses the focus: it gets no message, and a new window opens with
// the link instead.
test.each([
  [{ from: "7", room: " g&1 " }, "./?push_room=g%261&push_from=7", []],
  [null, "./", []],
  [{ from: "7" }, "./?push_from=7", [fakeWindow(() => Promise.reject(new Error("refused")))]],
])("without a window to show, a click on %j opens %s", async (data, url, windows) => {
  expect(await click(data, windows)).toHaveBeenCalledWith(url);
  for (const { postMessage } of windows) expect(postMessage).not.toHaveBeenCalled();
});

// Browsers refuse `renotify` without a tag.
test.each([
  [{ tag: "tolvira:dm:7" }, { tag: "tolvira:dm:7", renotify: true }],
  [{}, { tag: "", renotify: false }],
])("a push with %j announces itself, also after another of its chat", async (payload, options) => {
  const showNotification = vi.fn(async () => {});
  vi.stubGlobal("registration", { showNotification });
  // With a window open, the flush that ends each push returns before it reaches the outbox
  // database.
  vi.stubGlobal("clients", { matchAll: async () => [{}] });
  await handlePush({ json: () => payload } as PushMessageData);
  expect(showNotification).toHaveBeenCalledWith("Новое сообщение", expect.objectContaining(options));
});
