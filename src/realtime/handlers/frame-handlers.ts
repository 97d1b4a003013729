import type { AppState } from "../../core/model/app-state";
import type { RoomKind } from "../../core/model/chat-target";
import type { GatewayMessage, Send } from "../../core/model/frames/gateway-message";
import type { StateUpdate } from "../../core/store";
import type { HistoryFeature } from "../../persistence/history/engine/history-feature";
import type { Delivery } from "../../persistence/outbox/delivery";

/** What the handlers need of the rest of the client. */
export interface FrameServices {
  send: Send;
  /** Saves and then forgets everything of the signed-in user, as a logout does, but tells nobody. */
  resetAccount: () => void;
  delivery: Pick<Delivery, "onAccepted" | "onRefused" | "checkAll">;
  /** Whatever the server has not answered in this session, it never will. */
  onSessionLost: () => void;
  /** Takes the user from the page of a new room to the list that it is in. */
  showRoomList: (kind: RoomKind, id: string) => void;
  history: Pick<
    HistoryFeature,
    | "awaitsWholePage"
    | "heldUpTo"
    | "noteMissed"
    | "noteChange"
    | "noteDeletions"
    | "refreshAfterDeletion"
    | "withLiveChanges"
  >;
}

export interface FrameContext extends FrameServices {
  /** The state just before the frame. It does not see the handler's own changes; only an updater does. */
  state: AppState;
  /** One `set` of the store: every subscriber runs before it returns. */
  patch: (update: StateUpdate) => void;
}

export type FrameHandler = (frame: GatewayMessage, context: FrameContext) => void;

/** A group of handlers by frame type. */
export type FrameHandlers = Record<string, FrameHandler>;
