import { buildElement } from "../../../core/dom/build-element";
import { setChildren } from "../../../core/dom/reconcile";

/** The header of the two wide layouts, which stack different controls in it. */
export function createHeaderStack() {
  const stack = buildElement("div", { class: "sidebar-header-stack" });
  const header = buildElement("div", { class: "sidebar-header" }, [stack]);
  return (...controls: HTMLElement[]): HTMLElement => {
    setChildren(stack, controls);
    return header;
  };
}
