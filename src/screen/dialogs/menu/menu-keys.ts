import { focusElement } from "../../../core/dom/focus";
import { stopEvent } from "../../../core/dom/stop-event";

function enabledItems(menu: HTMLElement, kind = ".ctx-item"): Element[] {
  return [...menu.querySelectorAll(`button${kind}:not(:disabled)`)];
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
function moveContextMenuFocus(items: readonly Element[], step: 1 | -1): void {
  const place = document.activeElement ? items.indexOf(document.activeElement) : -1;
  focusItem(items.at(place < 0 ? 0 : (place + step) % items.length));
}

export function handleContextMenuKey(event: KeyboardEvent, menu: HTMLElement, onClose: () => void): void {
  const actions: Record<string, () => void> = {
    Escape: onClose,
    Home: () => focusFirstContextMenuItem(menu),
    End: () => focusLastContextMenuItem(menu),
    ArrowDown: () => moveContextMenuFocus(enabledItems(menu), 1),
    ArrowUp: () => moveContextMenuFocus(enabledItems(menu), -1),
    // The reactions too, which the arrows pass over.
    Tab: () => moveContextMenuFocus(enabledItems(menu, ""), event.shiftKey ? -1 : 1),
  };
  const action = actions[event.key];
  if (!action) return;
  stopEvent(event);
  action();
}
