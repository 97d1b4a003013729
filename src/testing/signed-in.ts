/*
 * Builds a signed-in client for tests, in which the real dispatcher works on a store with no
 * network behind it. A frame given to `receive` goes through the handlers, which change the store
 * and write through the services' `send`. Most services are fixed answers, but the delivery and
 * the live changes are real.
 */
import type { AppState } from "../core/model/app-state";
import type { GatewayMessage, OutgoingFrame, Send } from "../core/model/frames/gateway-message";
import type { Store } from "../core/store";
import { createLiveChanges } from "../persistence/history/live-changes";
import { createDelivery, type Delivery } from "../persistence/outbox/delivery";
import { handleServerMessage } from "../realtime/handlers/dispatcher";
import type { FrameServices } from "../realtime/handlers/frame-handlers";
import { withUserLoggedOut } from "../realtime/sign-in/signed-out-state";
import { signedInStore } from "./app-store";

type TestServices = FrameServices & { delivery: Delivery };

/**
 * Makes new services on each call, so a caller may replace a member, as the simulated senders do
 * with `history.heldUpTo`, without touching another client.
 */
export function frameServices(store: Store, send: Send): TestServices {
  return {
    send,
    resetAccount: () => store.set(withUserLoggedOut),
    delivery: createDelivery({
      store,
      catchUp: async () => false,
      savers: { adoptOutbox() {}, scheduleSaveOutbox() {} },
    }),
    onSessionLost() {},
    showRoomList() {},
    history: {
      awaitsWholePage: () => false,
      heldUpTo: () => 0,
      noteMissed() {},
      refreshAfterDeletion() {},
      ...createLiveChanges(),
    },
  };
}

/** A signed-in client without a socket: `receive` hands a frame to the dispatcher, `sent` collects what goes out. */
export function signedIn(overrides: Partial<AppState> = {}, services: Partial<TestServices> = {}) {
  const store = signedInStore(overrides);
  const sent: OutgoingFrame[] = [];
  // `push` gives the new length, at least 1, so each frame counts as sent.
  const send: Send = (frame) => sent.push(frame) > 0;
  // The merge is shallow: a `history` passed in replaces the whole object, stubs and live changes
  // alike.
  const allServices = { ...frameServices(store, send), ...services };

  return {
    store,
    send,
    sent,
    delivery: allServices.delivery,
    receive: (frame: GatewayMessage) => handleServerMessage(frame, store, allServices),
  };
}
