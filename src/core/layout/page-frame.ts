import { buildElement, type Child } from "../dom/build-element";
import { focusElement, revealFocusedField } from "../dom/focus";
import { isMobileLikeUi, isPhoneWidth } from "../platform/device/device-traits";

interface PageFrame {
  classes: string;
  title: string;
  hint?: string;
}

/** A page's root: the title, the content and, where there is a keyboard, the hint about its keys. */
export function buildPage({ classes, title, hint = "Esc — назад" }: PageFrame, content: readonly Child[]): HTMLElement {
  const root = buildElement("div", { class: `page ${classes}` }, [
    buildElement("h1", { class: "chat-title" }, [title]),
    ...content,
    !isMobileLikeUi() && buildElement("div", { class: "msg msg-sys page-hint" }, [hint]),
  ]);
  // The browser scrolls only to a field that the pinned buttons cover wholly. Ctrl+Tab comes from another browser tab.
  root.addEventListener("keyup", ({ key, ctrlKey }) => key === "Tab" && !ctrlKey && revealFocusedField());
  return root;
}

/** On a phone an entered page takes no focus: it would raise the keyboard or jump past the content. */
export function focusUnlessNarrow(element: HTMLElement, options?: { select: boolean }): void {
  if (isPhoneWidth()) return;
  focusElement(element, options);
  revealFocusedField();
}
