import { lazyModule } from "../../core/async/lazy-module";
import { buildElement } from "../../core/dom/build-element";
import { setChildren, setText } from "../../core/dom/reconcile";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState } from "../../core/model/app-state";

export interface SlotPlaceholder {
  shellClass: string;
  textClass: string;
  loading: string;
  failed: string;
}

interface PageSlotOptions {
  loadPage: () => Promise<PageHandle>;
  placeholder: SlotPlaceholder;
  /** Whether opening the page moves the focus to it. */
  takesFocus: boolean;
  /** Draws the screen again from the latest state, so that a late page appears only where it is still wanted. */
  redraw: () => void;
}

/** The place of one lazily loaded page: a placeholder until the page arrives, then the page for good. */
export function createPageSlot({ loadPage, placeholder, takesFocus, redraw }: PageSlotOptions) {
  const page = lazyModule(loadPage);
  const loadingText = buildElement("div", { class: `msg msg-sys ${placeholder.textClass}` });
  const spinner = buildElement("span", { class: "spinner" });
  const loadingShell = buildElement("div", { class: placeholder.shellClass }, [spinner, loadingText]);
  let focusWhenReady = false;

  function renderPlaceholder(): HTMLElement {
    const failed = page.hasFailed();
    spinner.hidden = failed;
    setText(loadingText, failed ? placeholder.failed : placeholder.loading);
    return loadingShell;
  }

  /** `opened` tells that the user has just come to the page. */
  function show(host: HTMLElement, state: AppState, opened: boolean): void {
    if (opened) page.startAfresh();
    focusWhenReady ||= opened && takesFocus;
    const handle = page.want(redraw);
    setChildren(host, [handle?.root ?? renderPlaceholder()]);
    if (!handle) return;
    handle.update(state);
    if (!focusWhenReady) return;
    focusWhenReady = false;
    handle.focus();
  }

  return { show };
}

export type PageSlot = ReturnType<typeof createPageSlot>;
