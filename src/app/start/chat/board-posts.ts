import { createBoardPostFeature } from "../../../features/board-editor/board-post";
import { createSharedSchedule } from "../../../features/board-editor/shared-schedule";
import type { AppContext } from "../../app-context";

/** Scheduled posts go out whether or not their board is open. */
export function wireBoardPosts({ store, features, showToast }: AppContext) {
  const boardSchedule = createSharedSchedule(store);
  boardSchedule.followOtherTabs();
  const { sendChat } = features.sendChatFeature;
  const boardPostFeature = createBoardPostFeature({ store, schedule: boardSchedule, sendChat, showToast });
  return { boardSchedule, boardPostFeature };
}
