/*
 * Plays the desktop shell through the `tolviraDesktop` global and judges the controller by the
 * toasts it shows. One table covers checks that the user asks for, which must end in a toast even
 * when they fail; the other covers the start, which stays silent unless there is news.
 */
import { expect, test, vi } from "vitest";
import type { ShowToast } from "../../core/appearance/toast-feature";
import { signedInStore } from "../../testing/app-store";
import { createDesktopUpdatesController } from "./desktop-updates";

/**
 * With `undefined` the shell is there but has no updater, which is the first row of the table
 * below.
 */
function inShell(updates: object | undefined) {
  vi.stubGlobal("tolviraDesktop", { updates });
  const showToast = vi.fn<ShowToast>();
  const controller = createDesktopUpdatesController({
    store: signedInStore(),
    showToast,
    flushBeforeInstall: () => {},
  });
  // Only the first button's label is kept, so that a whole toast can be compared with one table
  // row.
  const toasts = () =>
    showToast.mock.calls.map(([text, shown]) => [text, shown?.kind, shown?.timeoutMs, shown?.actions?.[0]?.label]);
  return { controller, toasts };
}

const warning = (text: string) => [text, "warn", 12_000, "Проверить"];

test.each([
  ["no updater", undefined, warning("Desktop обновления: модуль обновлений не установлен")],
  ["a rejection", () => Promise.reject(new Error("сеть")), warning("Desktop обновление не выполнено: сеть")],
  ["a bare failure", () => ({ state: "failed" }), warning("Desktop обновление не выполнено: ошибка")],
  ["an unknown reason", () => ({ state: "disabled", reason: "x" }), warning("Desktop обновления: x")],
  ["an unknown state", () => ({ state: "?" }), ["Desktop обновления готовы", "info", 5200, undefined]],
  ["a download", () => ({ state: " ready " }), ["Desktop обновление готово", "success", 12_000, "Перезапустить"]],
])("a check that meets %s is answered", async (_, check, toast) => {
  const { controller, toasts } = inShell(check && { check });
  await controller.check();
  expect(toasts()).toEqual([toast]);
});

test.each([
  ["disabled", 0],
  ["idle", 0],
  ["available", 1],
])("the state %s at start makes %i toasts", async (state, count) => {
  vi.useFakeTimers();
  const unsubscribe = vi.fn();
  const { controller, toasts } = inShell({ getStatus: () => ({ state }), onStatus: () => unsubscribe });
  controller.start();
  // Lets the promises behind `getStatus` settle, so that the toast is out before `stop`.
  await vi.advanceTimersByTimeAsync(0);
  controller.stop();
  expect(toasts()).toHaveLength(count);
  // The function that `onStatus` returned must be called by `stop`, and just once.
  expect(unsubscribe).toHaveBeenCalledOnce();
});
