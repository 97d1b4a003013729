/*
 * Lays the selection toggle and the file buttons over a picture or video, one at each end.
 */
import { buildElement } from "../../core/dom/build-element";

interface OverlayOptions {
  selectionBtn: HTMLElement | null;
  actions?: readonly HTMLElement[];
}

export function renderMediaOverlayControls({ selectionBtn, actions = [] }: OverlayOptions): HTMLElement | null {
  // Nothing to place means no element, so no empty layer covers the preview.
  if (!selectionBtn && actions.length === 0) return null;
  return buildElement("div", { class: "chat-media-overlay-controls" }, [
    buildElement("div", { class: "chat-media-overlay-start" }, [selectionBtn]),
    buildElement("div", { class: "chat-media-overlay-end" }, [
      actions.length > 0 && buildElement("div", { class: "file-actions chat-media-overlay-actions" }, actions),
    ]),
  ]);
}
