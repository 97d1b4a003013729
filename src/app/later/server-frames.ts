import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";
import { frameContext, handleServerMessage } from "../../realtime/handlers/dispatcher";
import type { FrameServices } from "../../realtime/handlers/frame-handlers";
import { applyHistoryResults } from "../../realtime/handlers/messages/history-handlers";
import { createPreviewBatch } from "../../realtime/handlers/messages/preview-batch";
import type { AppContext } from "../app-context";

/** Gives what applies a frame of the server to the state. */
export function wireServerFrames({ store, send, outbound, features }: AppContext, onSessionLost: () => void) {
  const services: FrameServices = {
    send,
    resetAccount: features.logoutFeature.resetAccount,
    delivery: features.delivery,
    onSessionLost,
    showRoomList: features.sidebarOverlayFeature.showRoomList,
    history: features.historyFeature,
  };

  const previews = createPreviewBatch(store, (frames) => applyHistoryResults(frames, frameContext(store, services)));

  return function applyFrame(frame: GatewayMessage): void {
    if (previews.take(frame)) return;
    handleServerMessage(frame, store, services);
    if (frame.type === "boards") features.boardPostFeature.onBoardsListed();
    // The last answer to what is asked for after each sign-in.
    if (frame.type === "profile" && asText(frame.id) === store.get().selfId) outbound.onGreeted();
  };
}
