import type { OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { isResuming } from "../../core/model/state/account/online";
import type { Store } from "../../core/store";

const SESSION_TYPES = new Set<OutgoingFrame["type"]>(["auth", "register", "logout"]);

/**
 * While a lost session is being resumed, the screen looks as if nothing had happened, and the user goes on. What they
 * ask of the server in these moments waits until it knows them again. It goes out in no other user's name.
 */
export function keepUntilResumed(store: Store, sendFrame: Send): Send {
  return (frame, tag) => {
    const { selfId } = store.get();
    if (!isResuming(store.get()) || SESSION_TYPES.has(frame.type)) return sendFrame(frame, tag);
    const isSettled = () => store.get().authed || store.get().selfId !== selfId;
    store.once(isSettled, () => store.get().selfId === selfId && sendFrame(frame, tag));
    return true;
  };
}
