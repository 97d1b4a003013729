import { buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import type { RecoveryTrigger } from "../../../core/model/dialogs/modal-state";

/** Answers whether other bytes are on their way. */
export type Recover = (trigger: RecoveryTrigger) => Promise<boolean>;

/** What lies over a picture while it loads, and over a picture or a video that has failed to. */
export function createViewerPreloader(onRecover: Recover) {
  const text = buildElement("div", { class: "viewer-preloader-text" }, ["Загрузка…"]);
  const retry = buildButton("btn viewer-preloader-retry", "Попробовать ещё раз", () => void recover("retry"));
  const element = buildElement("div", { class: "viewer-preloader", "aria-live": "polite" }, [
    buildElement("div", { class: "spinner viewer-preloader-spinner", "aria-hidden": true }),
    text,
    buildElement("div", { class: "viewer-preloader-actions" }, [retry]),
  ]);

  async function recover(trigger: RecoveryTrigger): Promise<void> {
    element.hidden = false;
    element.classList.add("viewer-preloader-failed");
    text.textContent = "Не удалось загрузить. Пробуем восстановить…";
    if (!(await onRecover(trigger))) text.textContent = "Не удалось загрузить";
  }

  function watch(media: HTMLElement, signal: AbortSignal): void {
    media.addEventListener("error", () => void recover("failure"), { once: true, signal });
  }

  return { element, watch };
}
