import { sameInputs } from "../../core/dom/reconcile";
import type { AppState } from "../../core/model/app-state";
import type { Surface } from "../focus-keeper";
import type { DialogRoute, DialogView } from "./dialog-view";

interface OpenDialog {
  identity: readonly unknown[];
  view: DialogView | null;
  placeholder: HTMLElement | null;
  loading: boolean;
}

interface DialogRouterOptions {
  route: (state: AppState) => DialogRoute | null;
  /** Draws the screen again from the latest state. */
  redraw: () => void;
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

  /** The open dialog, or its placeholder; null when no dialog is open. */
  function renderModal(state: AppState): Surface | null {
    const current = route(state);
    const identity = [state.modal?.kind, ...(current?.identity ?? [])];
    if (!current || !sameInputs(open?.identity, identity)) close();
    if (!current) return null;

    open ??= { identity, view: null, placeholder: null, loading: false };
    const dialog = open;
    dialog.view ??= current.create?.() ?? null;
    if (dialog.view) {
      dialog.view.update?.(state);
      return dialog.view;
    }
    if (current.lazy) {
      dialog.placeholder ??= current.lazy.placeholder(false);
      if (!dialog.loading) void load(dialog, current.lazy);
    }
    return dialog.placeholder && { root: dialog.placeholder };
  }

  return { renderModal };
}
