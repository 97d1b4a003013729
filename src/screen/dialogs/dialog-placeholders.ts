import { buildElement, classNames } from "../../core/dom/build-element";

const BUSY = { role: "status", "aria-live": "polite", "aria-busy": true };

/** What stands in a dialog's place while its module loads, or when there is nothing to draw. */
export function renderDialogPlaceholder(title: string, line: string, className?: string): HTMLElement {
  return buildElement("div", { class: classNames("modal", className), ...BUSY }, [
    buildElement("div", { class: "modal-title" }, [title]),
    buildElement("div", { class: "modal-line modal-copy" }, [line]),
  ]);
}

export function renderCallPlaceholder(failed: boolean): HTMLElement {
  return buildElement("div", { class: "modal modal-screen modal-screen-status", ...BUSY }, [
    buildElement("div", { class: "screen-title" }, ["Звонок"]),
    buildElement("div", { class: "screen-sub" }, [failed ? "Не удалось загрузить звонок" : "Подключаем звонок…"]),
    buildElement("div", { class: "screen-bar", "aria-hidden": true }),
  ]);
}
