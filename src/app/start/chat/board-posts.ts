import { createSharedSchedule } from "../../../features/board-editor/shared-schedule";
import type { AppContext } from "../../app-context";

/** The posts that wait for their time, whether or not their board is open. */
export function wireBoardPosts({ store }: AppContext) {
  const boardSchedule = createSharedSchedule(store);
  boardSchedule.followOtherTabs();
  return { boardSchedule };
}
