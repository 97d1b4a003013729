/*
 * Drives the toast feature through a store and fake timers: how long a toast lives, how its text
 * is tidied, and which callback a click runs.
 */
import { expect, test, vi } from "vitest";
import { testStore } from "../../testing/app-store";
import { buildElement } from "../dom/build-element";
import { createToastFeature } from "./toast-feature";

function setUp() {
  vi.useFakeTimers();
  const store = testStore();
  return { store, ...createToastFeature({ store, toastHost: buildElement("div") }) };
}

// A timeout of 0 counts as none given, so the default applies; an undo button alone earns the
// longer one.
test.each([
  [{ timeoutMs: 0 }, 3500],
  [{ undo: () => {} }, 6500],
  [{ timeoutMs: 9000 }, 9000],
])("a toast with %o outlives the one it replaced and stays %i ms", (options, lifetimeMs) => {
  const { store, showToast } = setUp();
  showToast("Первый", { timeoutMs: 100 });
  showToast(" Второй\n тост ", options);
  // A blank message is ignored: it neither replaces the toast nor restarts its timer.
  showToast("  ");
  vi.advanceTimersByTime(lifetimeMs - 1);
  expect(store.get().toast?.message).toBe("Второй тост");
  vi.advanceTimersByTime(1);
  expect(store.get()).toMatchObject({ toast: null, status: "Второй тост" });
});

test("a long message is cut", () => {
  const { store, showToast } = setUp();
  showToast("я".repeat(161));
  // 161 characters are one over the limit, so 157 stay and the ellipsis follows.
  expect(store.get().status).toBe(`${"я".repeat(157)}…`);
});

test("a button runs the first action of its id, which may show the next toast", () => {
  const { store, showToast, installEventListeners } = setUp();
  installEventListeners();
  const actions = ["Готово", "Повтор"].map((label) => ({ id: "go", label, onClick: () => showToast(label) }));
  showToast("Вопрос", { actions, undo: () => {} });
  expect(store.get().toast?.actions.map(({ label }) => label)).toEqual(["Готово", "Отмена"]);
  // The button sits outside the toast host, so the listener on the document has to catch it.
  document.body.appendChild(buildElement("button", { "data-action": "toast-action", "data-toast-id": "go" })).click();
  expect(store.get().toast?.message).toBe("Готово");
});
