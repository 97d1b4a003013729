import { createDebouncer } from "../../../core/async/debounce";
import { buildElement } from "../../../core/dom/build-element";
import type { AppState } from "../../../core/model/app-state";

const NOTICE_MS = 3000;

/**
 * The viewer covers the status line, so what is said there meanwhile is repeated over the stage. Not so the course of a
 * reconnect: every glance at another tab brings one.
 */
export function createViewerNotice(opening: AppState) {
  const element = buildElement("div", { class: "viewer-notice", "aria-hidden": true });
  const fading = createDebouncer(() => element.replaceChildren(), NOTICE_MS);
  let seen = opening;

  function update(state: AppState): void {
    const isReconnecting = [seen, state].some((moment) => !moment.authed);
    const status = !isReconnecting && state.status !== seen.status && state.status;
    const text = (state.toast !== seen.toast && state.toast?.message) || status;
    seen = state;
    if (!text) return;
    element.textContent = text;
    fading.schedule();
  }

  return { element, update };
}
