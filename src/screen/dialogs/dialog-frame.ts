import { type Attributes, buildBlock, buildElement, type Child, classNames } from "../../core/dom/build-element";
import { isInputMethodKey } from "../../core/dom/composition";
import { setText } from "../../core/dom/reconcile";
import { stopEvent } from "../../core/dom/stop-event";
import type { AppState } from "../../core/model/app-state";

interface DialogKeys {
  onClose: () => void;
  /** What Enter does; a dialog without it leaves the key alone. */
  onSubmit?: () => void;
}

interface DialogFrame extends DialogKeys {
  title: string;
  className?: string;
  attributes?: Attributes;
}

/** A key that the dialog answers goes no further, or the window's hotkeys would close a second layer. */
function handleDialogKey(event: KeyboardEvent, { onClose, onSubmit }: DialogKeys): void {
  if (isInputMethodKey(event)) return;
  if (event.key === "Escape") {
    stopEvent(event);
    onClose();
  }
  if (event.key !== "Enter" || event.shiftKey || !onSubmit) return;
  // The Enter that chose the menu item may still be held down.
  if (event.repeat) stopEvent(event);
  // A focused button answers Enter itself: on «Отмена» it must not confirm.
  else if (event.target instanceof HTMLButtonElement) event.stopPropagation();
  else {
    stopEvent(event);
    onSubmit();
  }
}

/** The card of a dialog, with its title and its keys. */
export function buildDialog(frame: DialogFrame, children: readonly Child[]): HTMLElement {
  const { title, className, attributes } = frame;
  const dialog = { role: "dialog", "aria-modal": true, "aria-label": title || null, tabindex: -1 };
  const root = buildElement("div", { class: classNames("modal", className), ...dialog, ...attributes }, [
    buildBlock("modal-title", title),
    ...children,
  ]);
  root.addEventListener("keydown", (event) => handleDialogKey(event, frame));
  return root;
}

/** The line in which a refused submit explains itself. */
export function createWarningLine() {
  const element = buildElement("div", { class: "modal-warn", role: "alert" });
  const update = ({ modal }: AppState) => setText(element, (modal && "message" in modal && modal.message) || "");
  return { element, update };
}
