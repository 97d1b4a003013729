/*
 * Provides the read receipts and the history feature, which share the store and `send`. The
 * history also takes the element that hosts the chat, the device's capabilities and the reporter
 * of incidents.
 */
import { createHistoryFeature } from "../../persistence/history/engine/history-feature";
import { createReadReceiptsFeature } from "../../persistence/read-marks/read-receipts";
import type { AppContext } from "../app-context";
import { unwired } from "../unwired";

/** Loading conversations, and remembering how far they have been read. */
export function wireHistory({ store, layout, send, deviceCaps, reportIncident, provide }: AppContext): void {
  provide("readReceiptsFeature", createReadReceiptsFeature({ store, send }));
  provide(
    "historyFeature",
    createHistoryFeature({
      store,
      send,
      deviceCaps,
      reportIncident,
      chatHost: layout.chatHost,

      scrollToBottom: unwired("chatBottom.scrollChatToBottom"),
      wasCompensatedWithin: unwired("wasViewportCompensatedWithin", false),
    }),
  );
}
