/*
 * Sends a tab's name through a lookup table to the planner of its list and returns that plan
 * untouched, so a new tab needs an entry there.
 */
import type { ListTab } from "../controls/tabs";
import type { SidebarModel } from "../model/sidebar-model";
import { planContactsList } from "./contacts-list";
import type { ListPlan } from "./list-plan";
import { planBoardsList, planGroupsList } from "./room-lists";

const PLANNERS = { contacts: planContactsList, groups: planGroupsList, boards: planBoardsList };

/** Every layout shows the same three lists. */
export function planTabList(model: SidebarModel, tab: ListTab): ListPlan {
  return PLANNERS[tab](model);
}
