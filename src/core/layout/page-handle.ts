import type { AppState } from "../model/app-state";

/** What a page factory returns. A page is made once and then only updated. */
export interface PageHandle {
  root: HTMLElement;
  /** Called on every render while the page is shown, so it must leave quickly when its inputs are unchanged. */
  update(state: AppState): void;
  /** Called when the page was just opened. */
  focus(): void;
}
