import { type Mock, vi } from "vitest";
import { membersOnDemand } from "../core/async/late-bound";
import { setChildren } from "../core/dom/reconcile";
import type { AppActions } from "../core/model/app-actions";
import type { AppState } from "../core/model/app-state";
import type { ModalState } from "../core/model/dialogs/modal-state";
import { createDialogRouter } from "../screen/dialogs/dialog-router";
import { routeDialog } from "../screen/dialogs/dialog-routes";
import { createFocusKeeper } from "../screen/focus-keeper";
import { signedInStore } from "./app-store";

/** Puts a dialog on the page through the real router, with every action a spy, and waits for its first focus. */
export async function openDialog(modal: ModalState, overrides: Partial<AppState> = {}) {
  const store = signedInStore(overrides);
  const actions = membersOnDemand<Record<keyof AppActions, Mock>>(() => vi.fn());
  const host = document.createElement("div");
  document.body.replaceChildren(host);

  function redraw(): void {
    const dialog = router.renderModal(store.get());
    setChildren(host, [dialog?.root]);
    focusKeeper.settle(dialog ?? app);
  }

  const app = { root: document.body };
  const focusKeeper = createFocusKeeper(app);
  const router = createDialogRouter({ route: (dialog, state) => routeDialog(dialog, state, actions), redraw });
  store.subscribe(redraw);
  store.set({ modal });
  await vi.dynamicImportSettled();
  return { store, actions, host };
}

/** Presses a key on the focused element; answers the event, and whether it got as far as the window. */
export function press(key: string, init: KeyboardEventInit = {}) {
  const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init });
  const atWindow = vi.fn();
  window.addEventListener("keydown", atWindow);
  document.activeElement?.dispatchEvent(event);
  window.removeEventListener("keydown", atWindow);
  return { prevented: event.defaultPrevented, reachedWindow: atWindow.mock.calls.length > 0 };
}

export function find<Found extends HTMLElement = HTMLInputElement>(selector: string): Found {
  const element = document.querySelector<Found>(selector);
  if (!element) throw new Error(`Nothing matches ${selector}`);
  return element;
}

export function typeInto(selector: string, text: string): void {
  find(selector).value = text;
  find(selector).dispatchEvent(new Event("input", { bubbles: true }));
}

/** The texts of the matching elements that are not hidden. */
export function shownTexts(selector: string): string[] {
  return [...document.querySelectorAll(selector)]
    .filter((element) => !element.closest(".hidden"))
    .map((element) => element.textContent);
}
