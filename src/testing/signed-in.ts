import type { AppState } from "../core/model/app-state";
import type { GatewayMessage, OutgoingFrame, Send } from "../core/model/frames/gateway-message";
import type { Store } from "../core/store";
import { createSendLedger } from "../persistence/outbox/send-ledger";
import { handleServerMessage } from "../realtime/handlers/dispatcher";
import type { FrameServices } from "../realtime/handlers/frame-handlers";
import { withUserLoggedOut } from "../realtime/sign-in/signed-out-state";
import { signedInStore } from "./app-store";

export function frameServices(store: Store, send: Send): FrameServices {
  return {
    send,
    resetAccount: () => store.set(withUserLoggedOut),
    sendLedger: createSendLedger(),
    checkAnswers() {},
    heldUpTo: () => 0,
  };
}

/** A signed-in client without a socket: `receive` hands a frame to the dispatcher, `sent` collects what goes out. */
export function signedIn(overrides: Partial<AppState> = {}, services: Partial<FrameServices> = {}) {
  const store = signedInStore(overrides);
  const sent: OutgoingFrame[] = [];
  const send: Send = (frame) => sent.push(frame) > 0;
  const allServices = { ...frameServices(store, send), ...services };

  return { store, send, sent, receive: (frame: GatewayMessage) => handleServerMessage(frame, store, allServices) };
}
