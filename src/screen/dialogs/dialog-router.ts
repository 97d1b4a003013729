import type { AppState } from "../../core/model/app-state";
import { sameInputs } from "../../core/same-inputs";
import type { Surface } from "../focus-keeper";
import type { DialogRoute, DialogView } from "./dialog-view";

interface OpenDialog {
  identity: readonly unknown[];
  view: DialogView | null;
  placeholder?: { root: HTMLElement; failed: boolean };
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

  function renderPlaceholder(dialog: OpenDialog, { module, placeholder }: NonNullable<DialogRoute["lazy"]>): Surface {
    module.want(redraw);
    const failed = module.hasFailed();
    if (dialog.placeholder?.failed !== failed) dialog.placeholder = { root: placeholder(failed), failed };
    return dialog.placeholder;
  }

  /** The open dialog, or its placeholder; null when no dialog is open. */
  function renderModal(state: AppState): Surface | null {
    const current = route(state);
    const identity = [state.modal?.kind, ...(current?.identity ?? [])];
    if (!current || !sameInputs(open?.identity, identity)) close();
    if (!current) return null;

    if (!open) {
      open = { identity, view: null };
      current.lazy?.module.startAfresh();
    }
    open.view ??= current.create?.() ?? null;
    open.view?.update?.(state);
    return open.view ?? (current.lazy ? renderPlaceholder(open, current.lazy) : null);
  }

  return { renderModal };
}
