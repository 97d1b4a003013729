import { buildElement } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import type { Surface } from "../focus-keeper";

/** A screen that covers the whole app. It is made when it appears and keeps its elements until it goes. */
export interface FullScreenView extends Surface {
  update(state: AppState): void;
}

export function screenPart(classes: string, text = ""): HTMLElement {
  return buildElement("div", { class: classes }, [text]);
}
