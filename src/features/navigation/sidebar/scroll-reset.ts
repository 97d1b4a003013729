const RESET_MARK = "data-sidebar-reset-scroll";

/** Asks the next drawing of the sidebar to start its list at the top instead of keeping the position. */
export function markSidebarScrollReset(...elements: HTMLElement[]): void {
  for (const element of elements) element.setAttribute(RESET_MARK, "1");
}

/** Removes the marks, and answers whether there was one. */
export function takeSidebarScrollReset(...elements: HTMLElement[]): boolean {
  const marked = elements.filter((element) => element.hasAttribute(RESET_MARK));
  for (const element of marked) element.removeAttribute(RESET_MARK);
  return marked.length > 0;
}
