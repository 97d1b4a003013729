/*
 * Drives the router with a real store, focus keeper and lazy module, and with a fake view whose
 * calls are counted. Store changes and the settling of the fetch both lead to `redraw`, so the
 * dialog passes from placeholder to view without further input.
 */
import { expect, test, vi } from "vitest";
import { lazyModule } from "../../core/async/lazy-module";
import { buildElement } from "../../core/dom/build-element";
import { setChildren } from "../../core/dom/reconcile";
import { signedInStore } from "../../testing/app-store";
import { createFocusKeeper } from "../focus-keeper";
import { createDialogRouter } from "./dialog-router";
import { lazyRoute } from "./dialog-routes";

test("a dialog that failed to load is tried again at its next opening, then made and focused once, and disposed when it closes", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const view = { root: buildElement("div", {}, ["окно"]), focus: vi.fn(), dispose: vi.fn() };
  const createView = vi.fn(() => view);
  const fetchModule = vi.fn(async () => createView).mockRejectedValueOnce(new Error("offline"));
  const module = lazyModule(fetchModule);
  const placeholder = (failed: boolean) => buildElement("div", {}, [failed ? "не вышло" : "ждём"]);
  const store = signedInStore();
  // Names `router`, `focusKeeper` and `app` ahead of their declarations, which works because it
  // first runs after all three exist.
  const redraw = () => {
    const dialog = router.renderModal(store.get());
    setChildren(document.body, [dialog?.root]);
    focusKeeper.settle(dialog ?? app);
  };
  const app = { root: document.body };
  const focusKeeper = createFocusKeeper(app);
  const router = createDialogRouter({
    route: () => lazyRoute(module, [], (create) => create(), placeholder),
    redraw,
  });
  store.subscribe(redraw);

  store.set({ modal: { kind: "invite_user", peer: "1" } });
  expect(document.body.textContent).toBe("ждём");
  await vi.waitFor(() => expect(document.body.textContent).toBe("не вышло"));
  expect(fetchModule).toHaveBeenCalledOnce();

  // Closing drops the kept entry, so the same modal now counts as a new opening and the module
  // starts afresh.
  store.set({ modal: null });
  store.set({ modal: { kind: "invite_user", peer: "1" } });
  await vi.waitFor(() => expect(view.focus).toHaveBeenCalled());
  // The route's identity is empty, so a changed message is still the same dialog: its view is
  // neither made nor focused again.
  store.set({ modal: { kind: "invite_user", peer: "1", message: "Выберите чат" } });
  await Promise.resolve();
  store.set({ modal: null });

  expect([createView, view.focus, view.dispose].map((call) => call.mock.calls.length)).toEqual([1, 1, 1]);
});
