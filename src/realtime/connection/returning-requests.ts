import type { OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { isResuming } from "../../core/model/state/account/online";
import type { Store } from "../../core/store";

const SESSION_TYPES = new Set<OutgoingFrame["type"]>(["auth", "register", "logout"]);

const CLEARING_TYPES = new Set<OutgoingFrame["type"]>(["chat_clear", "room_clear"]);
const MAX_CLEARING_WAIT_MS = 10_000;

/** `isDialogOpen` tells whether the dialog of the moment of asking has stayed open. */
function isStillWanted({ type }: OutgoingFrame, waitedMs: number, isDialogOpen: boolean): boolean {
  // The caller may have hung up meanwhile, or been told that nobody answers, and called again. Then no phone may ring.
  if (type === "call_create") return isDialogOpen;
  // After an outage, a chat would also lose what has come in since and nobody has read.
  return !CLEARING_TYPES.has(type) || waitedMs < MAX_CLEARING_WAIT_MS;
}

/**
 * While a lost session is being resumed, the screen looks as if nothing had happened, and the user goes on. What they
 * ask of the server in these moments waits until it knows them again. It goes out in no other user's name.
 */
export function keepUntilResumed(store: Store, sendFrame: Send): Send {
  return (frame, tag) => {
    const { selfId, modal } = store.get();
    if (!isResuming(store.get()) || SESSION_TYPES.has(frame.type)) return sendFrame(frame, tag);
    const askedAt = Date.now();
    const isSettled = () => store.get().authed || store.get().selfId !== selfId;
    store.once(isSettled, () => {
      if (store.get().selfId === selfId && isStillWanted(frame, Date.now() - askedAt, store.get().modal === modal))
        sendFrame(frame, tag);
    });
    return true;
  };
}
