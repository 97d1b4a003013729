import type { AppState } from "../../../core/model/app-state";
import type { ContextMenuItem, ContextMenuPayload } from "../../../core/model/dialogs/context-menu";
import type { MenuItemId } from "../../../core/model/dialogs/menu-items";
import { canAskServer } from "../../../core/model/state/account/online";

/** Items that stand together; `false` is an item that is not offered. */
export type ItemGroup = (ContextMenuItem | false)[];

export interface MenuModel extends Pick<ContextMenuPayload, "title" | "reactionBar" | "subject"> {
  groups: ItemGroup[];
}

export function item(id: MenuItemId, label: string, icon: string, extras?: Partial<ContextMenuItem>): ContextMenuItem {
  return { id, label, icon, ...extras };
}

/** For an item that does nothing without the server. */
export function needsServer(state: AppState) {
  return { disabled: !canAskServer(state) };
}

/** For an item that destroys something on the server. */
export function destructive(state: AppState) {
  return { ...needsServer(state), danger: true };
}

/** One list, with a separator between every two groups that have items. */
export function joinGroups(groups: readonly ItemGroup[]): ContextMenuItem[] {
  return groups
    .map((group) => group.filter((entry) => entry !== false))
    .filter((group) => group.length > 0)
    .flatMap((group, index) => (index > 0 ? [{ id: `sep-${index}`, label: "", separator: true }, ...group] : group));
}
