import { traitsOf } from "../../core/model/frames/frame-traits";
import type { GatewayMessage, OutgoingFrame, Send, SendTag } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import { createLostChanges } from "./lost-changes";
import { keepUntilResumed } from "./returning-requests";
import { createSingleRequests } from "./single-requests";

/**
 * A frame's way out, from a feature's `send` to the gateway. There `multi-tab-gateway.ts` hands it to the tab that owns
 * the socket, and `socket-leader.ts` writes it, or keeps it for the next connection (`send-queue.ts`).
 * `src/core/model/frames/frame-traits.ts` tells what each step does with which frame.
 */
export function createOutbound(store: Store, toGateway: Send) {
  const singleRequests = createSingleRequests();
  const lostChanges = createLostChanges(store, toGateway);

  const send: Send = (frame, tag) => keepUntilResumed(store, frame, () => sendNow(frame, tag));

  function sendNow(frame: OutgoingFrame, tag?: SendTag): boolean {
    const isSent = singleRequests.sendOnce(frame, () => toGateway(frame, tag));
    if (isSent || traitsOf(frame).unsent === "dropped") lostChanges.noteSent(frame);
    return isSent;
  }

  /** Answers the change that the server refuses with this frame. */
  function noteAnswer(frame: GatewayMessage) {
    singleRequests.noteAnswer(frame);
    return lostChanges.noteAnswer(frame);
  }

  function onSessionLost(): void {
    singleRequests.forgetAll();
    lostChanges.onDisconnect();
  }

  function onLogout(): void {
    singleRequests.forgetAll();
    lostChanges.onLogout();
  }

  const { onGreeted, onHistory } = lostChanges;
  return { send, noteAnswer, onGreeted, onHistory, onSessionLost, onLogout };
}
