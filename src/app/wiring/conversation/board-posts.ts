/*
 * Provides a schedule under `boardSchedule` and builds the posting feature on that same object, so
 * that whoever takes the schedule from `features` works on the one that is posted from.
 */
import { createBoardPostFeature } from "../../../features/board-editor/board-post";
import { createSharedSchedule } from "../../../features/board-editor/shared-schedule";
import type { AppContext } from "../../app-context";

/** Scheduled posts go out whether or not their board is open. */
export function wireBoardPosts({ store, features, provide, showToast }: AppContext): void {
  const schedule = provide("boardSchedule", createSharedSchedule(store));
  schedule.followOtherTabs();
  const { sendChat } = features.sendChatFeature;
  provide("boardPostFeature", createBoardPostFeature({ store, schedule, sendChat, showToast }));
}
