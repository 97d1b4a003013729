/*
 * Mounts a page, redraws it on store changes and returns helpers that read and operate it through
 * its visible elements. An element counts as hidden when it or an ancestor has the `hidden` class.
 */
import type { PageHandle } from "../core/layout/page-handle";
import type { AppState } from "../core/model/app-state";
import { signedInStore } from "./app-store";

/** Shows a page as the screen does, and reads it as the user does: hidden things are not there. */
export function showPage(page: PageHandle, overrides: Partial<AppState> = {}, store = signedInStore()) {
  document.body.replaceChildren(page.root);
  store.subscribe(() => page.update(store.get()));
  // The subscription comes first, so that this change reaches the page before it takes the focus.
  store.set(overrides);
  page.focus();

  const all = <Found extends HTMLElement>(selector: string) =>
    [...page.root.querySelectorAll<Found>(selector)].filter((element) => !element.closest(".hidden"));

  function first<Found>(found: readonly Found[], wanted: string): Found {
    // A missing element fails the test at once, with the name of what was sought.
    if (!found[0]) throw new Error(`The page does not show ${wanted}`);
    return found[0];
  }

  const field = (id: string) => first(all<HTMLInputElement>(`#${id}`), id);

  function type(id: string, value: string): void {
    // The field is looked up anew at each step, since a redraw may have replaced it.
    field(id).focus();
    field(id).value = value;
    field(id).dispatchEvent(new Event("input", { bubbles: true }));
  }

  return {
    store,
    field,
    type,
    texts: (selector: string) => all(selector).map((element) => element.textContent),
    button: (text: string) =>
      first(
        all<HTMLButtonElement>("button").filter((button) => button.textContent === text),
        text,
      ),
  };
}
