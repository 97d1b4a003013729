import { oncePerFrame } from "../../../core/async/next-frame";

export interface ScrollPosition {
  top: number;
  left: number;
}

/** Puts a scroll position back on every frame, from `start` until `stop`. */
export function createScrollRestoreLoop(restore: (position: ScrollPosition) => void) {
  let held: ScrollPosition | null = null;
  const frame = oncePerFrame(() => {
    if (held) start(held);
  });

  function start(position: ScrollPosition): void {
    held = position;
    restore(position);
    frame.schedule();
  }

  function stop(): void {
    held = null;
    frame.cancel();
  }

  return { start, stop };
}
