/*
 * Shows the lazily loaded pages of the main area by handing each page name to a slot of its own.
 * The slot does the loading, the placeholder and the focus; this code picks the wording and keeps
 * the slots.
 */
import type { AppActions } from "../../core/model/app-actions";
import type { AppState, PageName } from "../../core/model/app-state";
import { createPageSlot, type PageSlot, type SlotPlaceholder } from "./page-slot";

const PAGE_PLACEHOLDER: SlotPlaceholder = {
  shellClass: "page info-page page-loading-shell",
  textClass: "page-loading-text",
  loading: "Загрузка страницы…",
  failed: "Не удалось загрузить страницу",
};

const HELP_PLACEHOLDER: SlotPlaceholder = {
  shellClass: "page info-page help-page-loading-shell",
  textClass: "help-page-loading",
  loading: "Загрузка справки…",
  failed: "Не удалось загрузить справку",
};

interface MainPagesOptions {
  host: HTMLElement;
  actions: AppActions;
  redraw: () => void;
}

/** The pages that take the chat's place in the main area. */
export function createMainPages({ host, actions, redraw }: MainPagesOptions) {
  // Filled on the first visit and never emptied, so a page that is opened again is the same
  // object.
  const slots: Partial<Record<PageName, PageSlot>> = {};

  function renderLazyPage(state: AppState, name: Exclude<PageName, "main">, entered: boolean): void {
    const placeholder = name === "help" ? HELP_PLACEHOLDER : PAGE_PLACEHOLDER;
    // The loader table is itself imported on demand. A failure there or in the page's own import
    // rejects the same promise.
    const loadPage = async () => (await import("./page-loaders")).loadMainPage(name, actions);
    slots[name] ??= createPageSlot({ loadPage, placeholder, takesFocus: true, redraw });
    slots[name].show(host, state, entered);
  }

  return { renderLazyPage };
}
