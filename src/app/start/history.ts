import { wasViewportCompensatedWithin } from "../../chat/scroll/viewport-runtime";
import { createHistoryFeature } from "../../persistence/history/engine/history-feature";
import { MAX_DELTA_ROWS } from "../../persistence/history/engine/history-limits";
import { createReadReceiptsFeature } from "../../persistence/read-marks/read-receipts";
import type { AppContext } from "../app-context";

/** How the open chat is asked for after a sign-in, when any number of messages may have been missed. */
export const SIGN_IN_CATCH_UP = { force: true, deltaLimit: MAX_DELTA_ROWS, prefetchBefore: true };

/** Loading conversations, and remembering how far they have been read. */
export function wireHistory({ store, layout, send, deviceCaps, reportIncident, features }: AppContext) {
  const readReceiptsFeature = createReadReceiptsFeature({ store, send });
  // Caught on its way down, since the gateway closes a hidden page's socket at the same event.
  document.addEventListener("visibilitychange", readReceiptsFeature.sendWaitingReceipts, true);
  const historyFeature = createHistoryFeature({
    store,
    send,
    deviceCaps,
    reportIncident,
    chatHost: layout.chatHost,
    scrollToBottom: features.chatBottom.scrollChatToBottom,
    wasCompensatedWithin: (ms) => wasViewportCompensatedWithin(layout.chatHost, ms),
  });
  return { readReceiptsFeature, historyFeature };
}
