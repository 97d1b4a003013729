import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";
import { hasSameJson } from "../../core/records";
import { createBoardPostFeature } from "../../features/board-editor/board-post";
import { createLostChanges, type SentChange } from "../../realtime/connection/lost-changes";
import { frameContext, handleServerMessage } from "../../realtime/handlers/dispatcher";
import type { FrameServices } from "../../realtime/handlers/frame-handlers";
import { applyHistoryResults } from "../../realtime/handlers/messages/history-handlers";
import { createPreviewBatch } from "../../realtime/handlers/messages/preview-batch";
import type { AppContext } from "../app-context";
import { openChatCommands } from "../open-chat-commands";

/** They can close the chat that the user is writing in. */
const CLOSING_TYPES = ["auth_fail", "session_replaced", "groups", "boards", "group_removed", "board_removed"];

/** What applies a frame of the server to the state, and what waits for such a frame. */
export function wireServerFrames(app: AppContext, onSessionLost: () => void) {
  const { store, send, features, showToast } = app;
  const lostChanges = createLostChanges(store, features.gateway.send);
  const services: FrameServices = {
    send,
    resetAccount: features.logoutFeature.resetAccount,
    delivery: features.delivery,
    onSessionLost,
    showRoomList: features.sidebarOverlayFeature.showRoomList,
    history: features.historyFeature,
  };

  const previews = createPreviewBatch(store, (frames) => applyHistoryResults(frames, frameContext(store, services)));
  const { sendChat } = features.sendChatFeature;
  const { resumeEditing } = openChatCommands(app, "editingFeature");
  const boardPostFeature = createBoardPostFeature({ store, schedule: features.boardSchedule, sendChat, showToast });

  function applyFrame(frame: GatewayMessage): void {
    if (previews.take(frame)) return;
    // The last keystrokes may not have reached the draft yet.
    if (CLOSING_TYPES.includes(frame.type)) features.composerInputStateFeature.commitInputUpdate();
    handleServerMessage(frame, store, services);
    if (frame.type === "boards") boardPostFeature.onBoardsListed();
    // The last answer to what is asked for after each sign-in.
    if (frame.type === "profile" && asText(frame.id) === store.get().selfId) lostChanges.onGreeted();
  }

  /** The server has refused a change that the screen shows as done. */
  function takeBack({ change, chatKey }: SentChange): void {
    if (change.type === "message_edit") resumeEditing(chatKey, change.id, change.text);
    // The notice would hide the refusal until the user may have gone on to another chat.
    else if (hasSameJson(change, store.get().toast?.change)) features.toastFeature.clearToast();
  }

  return { lostChanges, applyFrame, takeBack, publishBoardPost: boardPostFeature.publishBoardPost };
}
