import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import { asOneOf } from "../../../core/readers";

const ROW_KINDS = ["dm", "group", "board", "auth_in", "auth_out"] as const;

export interface SidebarRow {
  element: HTMLElement;
  target: ContextMenuTarget;
}

/** The row that an event came from, if it is one with a menu. */
export function findSidebarRow({ target: source }: Event): SidebarRow | null {
  const element = source instanceof Element ? source.closest<HTMLElement>("button[data-ctx-kind]") : null;
  const kind = asOneOf(element?.dataset.ctxKind?.trim(), ROW_KINDS);
  const id = element?.dataset.ctxId?.trim();
  return element && kind && id ? { element, target: { kind, id } } : null;
}
