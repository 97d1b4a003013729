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

/** Marks the header while the list is scrolled under it. Gives the function that names the header on show. */
export function bindHeaderScroll(scroller: HTMLElement) {
  let header: HTMLElement | undefined;
  const mark = () => header?.classList.toggle("sidebar-header-scrolled", scroller.scrollTop > 0);
  scroller.addEventListener("scroll", mark, { passive: true });
  return (shown: HTMLElement | undefined): void => {
    if (shown === header) return;
    header = shown;
    mark();
  };
}
