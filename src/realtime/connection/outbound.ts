import { traitsOf } from "../../core/model/frames/frame-traits";
import type { GatewayMessage, OutgoingFrame, Send, SendTag } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import type { LostChanges } from "./lost-changes";
import { keepUntilResumed } from "./returning-requests";
import { createSingleRequests } from "./single-requests";

/**
 * A frame's way out, from a feature's `send` to the gateway. There `multi-tab-gateway.ts` hands it to the tab that owns
 * the socket, and `socket-leader.ts` writes it, or keeps it for the next connection (`send-queue.ts`).
 * `src/core/model/frames/frame-traits.ts` tells what each step does with which frame.
 *
 * `lostChanges` comes with the code for the server's frames. Without that, nobody can change anything.
 */
export function createOutbound(store: Store, toGateway: Send, lostChanges: () => LostChanges | undefined) {
  const singleRequests = createSingleRequests();

  const send: Send = (frame, tag) => keepUntilResumed(store, frame, () => sendNow(frame, tag));

  function sendNow(frame: OutgoingFrame, tag?: SendTag): boolean {
    const isSent = singleRequests.sendOnce(frame, () => toGateway(frame, tag));
    if (isSent || traitsOf(frame).unsent === "dropped") lostChanges()?.noteSent(frame);
    return isSent;
  }

  /** Answers the change that the server refuses with this frame. */
  function noteAnswer(frame: GatewayMessage) {
    singleRequests.noteAnswer(frame);
    return lostChanges()?.noteAnswer(frame);
  }

  function onSessionLost(): void {
    singleRequests.forgetAll();
    lostChanges()?.onDisconnect();
  }

  function onLogout(): void {
    singleRequests.forgetAll();
    lostChanges()?.onLogout();
  }

  return { send, noteAnswer, onSessionLost, onLogout };
}
