import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";

/** Answers true to keep the frame from everyone after it. */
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

const SIGN_IN_TYPES = new Set(["auth_ok", "register_ok"]);
const ANSWER_TYPES = ["message_delivered", "message_queued", "message_blocked", "error"];
const OUTBOX_TYPES = new Set([...ANSWER_TYPES, "history_result"]);
const SIGNED_OUT_TYPES = new Set([
  ...SIGN_IN_TYPES,
  "auth_fail",
  "register_fail",
  "welcome",
  "update_required",
  "session_replaced",
  // Every tab counts off the answers, or it would take another tab's for its own after signing in.
  ...ANSWER_TYPES,
]);

/** Every tab routes every frame, so whatever answers a frame answers once per tab unless it checks `netLeader`. */
export function routeInbound(frame: GatewayMessage, routes: InboundRoutes): void {
  const { type } = frame;
  // A signed-out tab still hears the shared socket. What it collected would be saved under the next account.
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
