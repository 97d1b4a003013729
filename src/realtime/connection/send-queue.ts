import type { OutgoingFrame } from "../../core/model/frames/gateway-message";

/** Frames that could not go out yet. Beyond `limit` the oldest are dropped. */
export function createSendQueue(limit: number) {
  const frames: OutgoingFrame[] = [];

  function add(frame: OutgoingFrame): void {
    // The outbox keeps an unsent chat message and sends it again, so a copy in this queue would deliver it twice.
    // A chunk of a file is useless on the next connection: the upload that it belongs to has failed with this one.
    if (frame.type === "send" || frame.type === "file_chunk") return;
    if (frames.push(frame) > limit) frames.shift();
  }

  /** Stops at the first frame that `write` refuses; that one and the rest keep their place. */
  function flush(write: (frame: OutgoingFrame) => boolean): void {
    while (frames[0] && write(frames[0])) frames.shift();
  }

  return { add, flush, takeAll: () => frames.splice(0), clear: () => void frames.splice(0) };
}
