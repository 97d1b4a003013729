import { buildElement, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";

const BUSY = { role: "status", "aria-live": "polite", "aria-busy": true };

/** What stands in a dialog's place until its module has loaded. A phone has no Escape, so it needs the button. */
export function renderDialogPlaceholder(
  title: string,
  line: string,
  onClose: () => void,
  className?: string,
): HTMLElement {
  return buildElement("div", { class: classNames("modal", className), ...BUSY }, [
    buildElement("div", { class: "modal-title" }, [title]),
    buildElement("div", { class: "modal-line modal-copy" }, [line]),
    buildElement("div", { class: "modal-actions" }, [buildButton("btn btn-secondary", "Закрыть", onClose)]),
  ]);
}

/** While its window loads, a call has a bar in place of the button that would end it. */
export function renderCallPlaceholder(failed: boolean, onClose: () => void): HTMLElement {
  return buildElement("div", { class: "modal modal-screen modal-screen-status", ...BUSY, "aria-busy": !failed }, [
    buildElement("div", { class: "screen-title" }, ["Звонок"]),
    buildElement("div", { class: "screen-sub" }, [failed ? "Не удалось загрузить звонок" : "Подключаем звонок…"]),
    failed
      ? buildButton("btn btn-primary", "Закрыть", onClose)
      : buildElement("div", { class: "screen-bar", "aria-hidden": true }),
  ]);
}
