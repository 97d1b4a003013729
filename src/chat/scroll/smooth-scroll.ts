import { clamp } from "../../core/numbers";
import { prefersReducedMotion } from "../../core/platform/device/media-query";
import { getMaxScrollTop } from "./sticky-bottom";
import { getShownChatKey } from "./viewport-runtime";

const GOLDEN = 0.618;
const MIN_DURATION_MS = 220;
const MAX_DURATION_MS = 900;

/** Speeds up over the golden section of the way, then slows down. */
function ease(progress: number): number {
  if (progress <= GOLDEN) return GOLDEN * (progress / GOLDEN) ** 2;
  const rest = (progress - GOLDEN) / (1 - GOLDEN);
  return GOLDEN + (1 - GOLDEN) * (1 - (1 - rest) ** 2);
}

/**
 * The target is asked for at every frame, because a long chat redraws its window, and so changes its height,
 * on the way. A later scroll, another chat or a target of null ends the one under way.
 */
export function createSmoothScroller(host: HTMLElement) {
  let frame = 0;

  return function smoothScrollTo(findTarget: () => number | null): void {
    cancelAnimationFrame(frame);
    const key = getShownChatKey(host);

    function currentTarget(): number | null {
      const target = getShownChatKey(host) === key ? findTarget() : null;
      return target === null ? null : clamp(target, 0, getMaxScrollTop(host));
    }

    const distance = (currentTarget() ?? host.scrollTop) - host.scrollTop;
    if (Math.abs(distance) < 1) return;
    if (prefersReducedMotion()) {
      host.scrollTop += distance;
      return;
    }
    const durationMs = clamp(Math.abs(distance) * GOLDEN, MIN_DURATION_MS, MAX_DURATION_MS);
    const startedAt = performance.now();

    function step(): void {
      const target = currentTarget();
      if (target === null) return;
      const progress = Math.min(1, (performance.now() - startedAt) / durationMs);
      host.scrollTop = target - distance * (1 - ease(progress));
      if (progress < 1) frame = requestAnimationFrame(step);
    }

    frame = requestAnimationFrame(step);
  };
}
