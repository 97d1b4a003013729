import type { AppState } from "../core/model/app-state";
import type { GatewayMessage, OutgoingFrame, Send } from "../core/model/frames/gateway-message";
import { createSendLedger } from "../persistence/outbox/send-ledger";
import { handleServerMessage } from "../realtime/handlers/dispatcher";
import type { FrameServices } from "../realtime/handlers/frame-handlers";
import { createReadMarkSpacing } from "../realtime/handlers/messages/new-message";
import { withUserLoggedOut } from "../realtime/sign-in/signed-out-state";
import { signedInStore } from "./app-store";

/** A signed-in client without a socket: `receive` hands a frame to the dispatcher, `sent` collects what goes out. */
export function signedIn(overrides: Partial<AppState> = {}, services: Partial<FrameServices> = {}) {
  const store = signedInStore(overrides);
  const sent: OutgoingFrame[] = [];
  const send: Send = (frame) => sent.push(frame) > 0;
  const allServices: FrameServices = {
    send,
    resetAccount: () => store.set(withUserLoggedOut),
    sendLedger: createSendLedger(),
    lastReadRaisedAt: createReadMarkSpacing(),
    ...services,
  };

  return { store, send, sent, receive: (frame: GatewayMessage) => handleServerMessage(frame, store, allServices) };
}
