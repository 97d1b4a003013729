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
  /** Draws the screen again from the latest state, so that a late page appears only where it is still wanted. */
  redraw: () => void;
}

/** The place of one lazily loaded page: a placeholder until the page arrives, then the page for good. */
export function createPageSlot({ loadPage, placeholder, redraw }: PageSlotOptions) {
  const page = lazyModule(loadPage);
  const loadingText = buildElement("div", { class: `msg msg-sys ${placeholder.textClass}` });
  const spinner = buildElement("span", { class: "spinner" });
  const loadingShell = buildElement("div", { class: placeholder.shellClass }, [spinner, loadingText]);
  let isLoading = false;
  let loadFailed = false;
  let focusWhenReady = false;

  async function loadPageSlot(force: boolean): Promise<void> {
    if (isLoading || (loadFailed && !force)) return;
    isLoading = true;
    spinner.hidden = false;
    setText(loadingText, placeholder.loading);
    loadFailed = (await page.load()) === null;
    isLoading = false;
    spinner.hidden = true;
    if (loadFailed) setText(loadingText, placeholder.failed);
    else redraw();
  }

  /** A failed load is tried again only when the page is `entered` anew. */
  function show(host: HTMLElement, state: AppState, entered: boolean): void {
    focusWhenReady ||= entered;
    const handle = page.peek();
    setChildren(host, [handle?.root ?? loadingShell]);
    if (!handle) {
      void loadPageSlot(entered);
      return;
    }
    handle.update(state);
    if (!focusWhenReady) return;
    focusWhenReady = false;
    handle.focus();
  }

  return { show };
}

export type PageSlot = ReturnType<typeof createPageSlot>;
