/*
 * Holds the brand name and builds the logo, decorative through its empty alt.
 */
import { buildElement } from "../../core/dom/build-element";

export const BRAND_NAME = "Толвира";

export function renderMark(className?: string): HTMLElement {
  return buildElement("img", { class: className, src: "./icons/icon.svg", alt: "" });
}
