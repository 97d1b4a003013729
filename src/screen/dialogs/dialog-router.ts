import type { AppState } from "../../core/model/app-state";
import type { ModalState } from "../../core/model/dialogs/modal-state";
import { openDialogs } from "../../core/model/state/dialogs";
import { sameInputs } from "../../core/same-inputs";
import type { Surface } from "../focus-keeper";
import type { DialogRoute, DialogView } from "./dialog-view";

interface OpenDialog {
  identity: readonly unknown[];
  view: DialogView | null;
  placeholder?: { root: HTMLElement; failed: boolean };
}

interface DialogRouterOptions {
  /** Null for a full screen, which is drawn elsewhere. */
  route: (dialog: ModalState, state: AppState) => DialogRoute | null;
  /** Draws the screen again from the latest state. */
  redraw: () => void;
}

/** Keeps the view of every open dialog until it closes, so that a form comes back from its wait as it was left. */
export function createDialogRouter({ route, redraw }: DialogRouterOptions) {
  let kept: OpenDialog[] = [];

  function renderPlaceholder(dialog: OpenDialog, { module, placeholder }: NonNullable<DialogRoute["lazy"]>): Surface {
    module.want(redraw);
    const failed = module.hasFailed();
    if (dialog.placeholder?.failed !== failed) dialog.placeholder = { root: placeholder(failed), failed };
    return dialog.placeholder;
  }

  /** The kept dialog, or a new one that has no view yet. */
  function find(dialog: ModalState, current: DialogRoute): OpenDialog {
    const identity = [dialog.kind, ...current.identity];
    return kept.find((each) => sameInputs(each.identity, identity)) ?? { identity, view: null };
  }

  /** The dialog in front, or its placeholder; null when there is none. */
  function renderModal(state: AppState): Surface | null {
    const routed = openDialogs(state).flatMap((dialog) => {
      const current = route(dialog, state);
      return current ? { dialog, current, open: find(dialog, current) } : [];
    });
    const before = kept;
    kept = routed.map(({ open }) => open);
    for (const closed of before) if (!kept.includes(closed)) closed.view?.dispose?.();

    const front = routed.find(({ dialog }) => dialog === state.modal);
    if (!front) return null;
    const { open, current } = front;
    if (!before.includes(open)) current.lazy?.module.startAfresh();
    open.view ??= current.create?.() ?? null;
    open.view?.update?.(state);
    return open.view ?? (current.lazy ? renderPlaceholder(open, current.lazy) : null);
  }

  return { renderModal };
}
