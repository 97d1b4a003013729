import { focusElement } from "../../../core/dom/focus";
import { stopEvent } from "../../../core/dom/stop-event";

/** Where each key takes the focus, given the place of the focused item (-1 for none) and the number of items. */
const FOCUS_MOVES: Readonly<Record<string, (place: number, count: number) => number>> = {
  Home: () => 0,
  End: (_, count) => count - 1,
  ArrowDown: (place, count) => (place + 1) % count,
  ArrowUp: (place, count) => (place < 0 ? 0 : (place + count - 1) % count),
};

export function handleContextMenuKey(event: KeyboardEvent, menu: HTMLElement, onClose: () => void): void {
  if (event.key === "Escape") {
    stopEvent(event);
    onClose();
  }
  const move = FOCUS_MOVES[event.key];
  if (!move) return;
  stopEvent(event);
  const items: (Element | null)[] = [...menu.querySelectorAll("button.ctx-item:not(:disabled)")];
  const item = items[move(items.indexOf(document.activeElement), items.length)];
  focusElement(item);
  // A long menu scrolls inside its list.
  item?.scrollIntoView({ block: "nearest" });
}
