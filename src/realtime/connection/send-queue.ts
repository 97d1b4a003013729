import { traitsOf } from "../../core/model/frames/frame-traits";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";

/** Frames that could not go out yet. Beyond `limit` the oldest are dropped. */
export function createSendQueue(limit: number) {
  const frames: OutgoingFrame[] = [];

  /**
   * `isOwn` tells that the frame's caller, in this tab, hears that it was refused. A follower's `send` has answered
   * "taken" already, so its frame must be kept for the next connection.
   */
  function add(frame: OutgoingFrame, isOwn = true): void {
    const { unsent } = traitsOf(frame);
    if (unsent === "dropped" || (unsent === "refused" && isOwn)) return;
    if (frames.push(frame) > limit) frames.shift();
  }

  /** Stops at the first frame that `write` refuses; that one and the rest keep their place. */
  function flush(write: (frame: OutgoingFrame) => boolean): void {
    while (frames[0] && write(frames[0])) frames.shift();
  }

  return { add, flush, takeAll: () => frames.splice(0), clear: () => void frames.splice(0) };
}
