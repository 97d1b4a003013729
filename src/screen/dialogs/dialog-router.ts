import { focusElement } from "../../core/dom/focus";
import { sameInputs } from "../../core/dom/reconcile";
import type { AppState } from "../../core/model/app-state";
import type { DialogRoute, DialogView } from "./dialog-view";

interface OpenDialog {
  identity: readonly unknown[];
  view: DialogView | null;
  placeholder: HTMLElement | null;
  loading: boolean;
  /** False until the dialog is first in the user's reach, and again while a full screen covers it. */
  focused: boolean;
  /** Where in the dialog the user was last. */
  lastFocus: HTMLElement | null;
}

interface DialogRouterOptions {
  route: (state: AppState) => DialogRoute | null;
  /** Draws the screen again from the latest state. */
  redraw: () => void;
}

function attachView(dialog: OpenDialog, view: DialogView): void {
  dialog.view = view;
  view.root.addEventListener("focusin", ({ target }) => {
    if (target instanceof HTMLElement) dialog.lastFocus = target;
  });
}

function takeFocus({ view, lastFocus }: OpenDialog): void {
  if (lastFocus?.isConnected) focusElement(lastFocus);
  else view?.focus?.();
}

/** Keeps the view of the one open dialog, from its opening to its close. */
export function createDialogRouter({ route, redraw }: DialogRouterOptions) {
  let open: OpenDialog | null = null;

  function close(): void {
    const closed = open;
    open = null;
    closed?.view?.dispose?.();
  }

  async function load(dialog: OpenDialog, lazy: NonNullable<DialogRoute["lazy"]>): Promise<void> {
    dialog.loading = true;
    if (!(await lazy.load())) dialog.placeholder = lazy.placeholder(true);
    // Still marked as loading: the redraw that shows a failure must not itself be the retry.
    if (dialog === open) redraw();
    dialog.loading = false;
  }

  /** The element of the open dialog, or its placeholder; null when no dialog is open. */
  function renderModal(state: AppState): HTMLElement | null {
    const current = route(state);
    const identity = [state.modal?.kind, ...(current?.identity ?? [])];
    if (!current || !sameInputs(open?.identity, identity)) close();
    if (!current) return null;

    open ??= { identity, view: null, placeholder: null, loading: false, focused: false, lastFocus: null };
    const dialog = open;
    if (!dialog.view && current.create) attachView(dialog, current.create());
    if (dialog.view) {
      dialog.view.update?.(state);
      return dialog.view.root;
    }
    if (current.lazy) {
      dialog.placeholder ??= current.lazy.placeholder(false);
      if (!dialog.loading) void load(dialog, current.lazy);
    }
    return dialog.placeholder;
  }

  /**
   * Focuses a dialog when it first stands on the page; afterwards focus and caret are the user's.
   * The sign-in page of a reconnect takes them away, so they are given back when it lifts.
   */
  function syncFocus(covered: boolean): void {
    const dialog = open;
    if (!dialog) return;
    const wasFocused = dialog.focused;
    dialog.focused = !covered && Boolean(dialog.view?.root.isConnected);
    // Moving the focus fires handlers that write the state, so it waits until this pass is over.
    if (dialog.focused && !wasFocused) queueMicrotask(() => dialog === open && takeFocus(dialog));
  }

  return { renderModal, syncFocus };
}
