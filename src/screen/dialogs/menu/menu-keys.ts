import { focusElement } from "../../../core/dom/focus";
import { stopEvent } from "../../../core/dom/stop-event";

function enabledItems(menu: HTMLElement): Element[] {
  return [...menu.querySelectorAll("button.ctx-item:not(:disabled)")];
}

function focusItem(item: Element | undefined): void {
  focusElement(item);
  // A long menu scrolls inside its list.
  item?.scrollIntoView({ block: "nearest" });
}

function focusFirstContextMenuItem(menu: HTMLElement): void {
  focusItem(enabledItems(menu).at(0));
}

function focusLastContextMenuItem(menu: HTMLElement): void {
  focusItem(enabledItems(menu).at(-1));
}

/** Wraps around at both ends. From outside the items, either step leads to the first one. */
function moveContextMenuFocus(menu: HTMLElement, step: 1 | -1): void {
  const items = enabledItems(menu);
  const place = document.activeElement ? items.indexOf(document.activeElement) : -1;
  focusItem(items.at(place < 0 ? 0 : (place + step) % items.length));
}

export function handleContextMenuKey(event: KeyboardEvent, menu: HTMLElement, onClose: () => void): void {
  const actions: Record<string, () => void> = {
    Escape: onClose,
    Home: () => focusFirstContextMenuItem(menu),
    End: () => focusLastContextMenuItem(menu),
    ArrowDown: () => moveContextMenuFocus(menu, 1),
    ArrowUp: () => moveContextMenuFocus(menu, -1),
  };
  const action = actions[event.key];
  if (!action) return;
  stopEvent(event);
  action();
}
