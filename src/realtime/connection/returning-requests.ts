import { traitsOf } from "../../core/model/frames/frame-traits";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";
import { canAskServer } from "../../core/model/state/account/online";
import type { Store } from "../../core/store";

const BRIEF_WAIT_MS = 10_000;

/**
 * While a lost session is being resumed, the screen looks as if nothing had happened, and the user goes on. What they
 * ask of the server in these moments waits until it knows them again. It goes out in no other user's name.
 */
export function keepUntilResumed(store: Store, frame: OutgoingFrame, send: () => boolean): boolean {
  const { authed, selfId, modal } = store.get();
  const { wait } = traitsOf(frame);
  if (authed || !canAskServer(store.get()) || wait === "none") return send();
  const askedAt = Date.now();
  const isSettled = () => store.get().authed || store.get().selfId !== selfId;
  store.once(isSettled, () => {
    const isGivenUp =
      (wait === "dialog" && store.get().modal !== modal) || (wait === "brief" && Date.now() - askedAt >= BRIEF_WAIT_MS);
    if (store.get().selfId === selfId && !isGivenUp) send();
  });
  return true;
}
