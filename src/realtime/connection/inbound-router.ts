import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";

/** Handles a frame, and answers true when no later handler may see it. */
type Claim = (frame: GatewayMessage) => boolean;

export interface InboundRoutes {
  store: Store;
  handleSignInAnswer: Claim;
  handleSearchResultMessage: Claim;
  handleHistoryResultMessage: (frame: GatewayMessage) => void;
  clearPendingHistoryRequests: () => void;
  handleCallsMessage: Claim;
  handleFileMessage: Claim;
  dispatchServerMessage: (frame: GatewayMessage) => void;
  scheduleSaveOutbox: () => void;
  /** Runs only in the tab that owns the socket. */
  onAuthed: () => void;
}

export const SIGN_IN_TYPES = new Set(["auth_ok", "register_ok"]);
const MESSAGE_ANSWER_TYPES = ["message_delivered", "message_queued", "message_blocked", "error"];
const OUTBOX_TYPES = new Set([...MESSAGE_ANSWER_TYPES, "history_result"]);
export const SIGNED_OUT_TYPES = new Set([
  ...SIGN_IN_TYPES,
  "auth_fail",
  "register_fail",
  "welcome",
  "update_required",
  "session_replaced",
  // The answers to messages carry no local id and are matched by their order. A signed-out tab that skipped some would
  // match the later ones to the wrong messages once it has signed in.
  ...MESSAGE_ANSWER_TYPES,
]);

/**
 * Passes a frame of the server to the features. This runs in every tab for every frame. So a feature that reacts by
 * sending something must check `netLeader`, or the server gets it once from each tab.
 */
export function routeInbound(frame: GatewayMessage, routes: InboundRoutes): void {
  const { type } = frame;
  // A signed-out tab still hears the socket that it shares with signed-in ones. If it took in their messages, they
  // would be saved under the account that signs in here next.
  if (!routes.store.get().selfId && !SIGNED_OUT_TYPES.has(type)) return;

  if (routes.handleSignInAnswer(frame)) return;
  if (type === "search_result" && routes.handleSearchResultMessage(frame)) return;
  if (type === "history_result") routes.handleHistoryResultMessage(frame);
  if (type === "error") routes.clearPendingHistoryRequests();
  if (routes.handleCallsMessage(frame) || routes.handleFileMessage(frame)) return;

  routes.dispatchServerMessage(frame);
  if (OUTBOX_TYPES.has(type)) routes.scheduleSaveOutbox();
  if (SIGN_IN_TYPES.has(type) && routes.store.get().netLeader) routes.onAuthed();
}
