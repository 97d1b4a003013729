import { setAttribute } from "../../../core/dom/reconcile";
import type { SwipePose } from "./tab-swipe-rules";

// Under reduced motion no transition ever ends, and these timers carry the sequence.
const SLIDE_FALLBACK_MS = 320;
const SPRING_FALLBACK_MS = 260;

const AT_REST: SwipePose = { x: 0, scale: 1, opacity: 1 };
const OFF_SCREEN = { scale: 0.98, opacity: 0.6 };

/** Moves the sidebar for a tab swipe, through the attributes and variables that its style sheet reads. */
export function createSwipePanel(sidebar: HTMLElement, sidebarBody: HTMLElement) {
  let stopWaiting: (() => void) | null = null;

  const width = () => sidebar.offsetWidth || innerWidth;

  function draw({ x, scale, opacity }: SwipePose, animated = false): void {
    setAttribute(sidebar, "data-swipe-active", "1");
    setAttribute(sidebar, "data-swipe-anim", animated ? "1" : null);
    sidebar.style.setProperty("--sidebar-swipe-x", `${Math.round(x)}px`);
    sidebar.style.setProperty("--sidebar-swipe-scale", String(scale));
    sidebar.style.setProperty("--sidebar-swipe-opacity", String(opacity));
  }

  function blockScrolling(): void {
    sidebarBody.style.overflowY = "hidden";
  }

  /** Also abandons an animation, whose end would otherwise wipe the next gesture's drawing. */
  function clear(): void {
    stopWaiting?.();
    sidebarBody.style.overflowY = "";
    for (const name of ["active", "anim"]) sidebar.removeAttribute(`data-swipe-${name}`);
    for (const name of ["x", "scale", "opacity"]) sidebar.style.removeProperty(`--sidebar-swipe-${name}`);
  }

  function animate(pose: SwipePose, fallbackMs: number, then: () => void): void {
    const timer = setTimeout(finish, fallbackMs);

    function finish(): void {
      stopWaiting?.();
      then();
    }

    // The header moves in step with the body, so the body's transition speaks for both.
    function onTransitionEnd({ target, propertyName }: TransitionEvent): void {
      if (target === sidebarBody && propertyName === "transform") finish();
    }

    stopWaiting?.();
    stopWaiting = () => {
      stopWaiting = null;
      clearTimeout(timer);
      sidebarBody.removeEventListener("transitionend", onTransitionEnd);
    };
    sidebarBody.addEventListener("transitionend", onTransitionEnd);
    draw(pose, true);
  }

  function springBack(): void {
    animate(AT_REST, SPRING_FALLBACK_MS, clear);
  }

  /** Slides out, calls `turn` while nothing shows, and slides in from the other side. */
  function slide(direction: number, turn: () => void): void {
    const x = direction * width();
    animate({ ...OFF_SCREEN, x: -x }, SLIDE_FALLBACK_MS, () => {
      draw({ ...OFF_SCREEN, x });
      turn();
      // The jump must have been painted, or the browser would animate from where the panel left.
      requestAnimationFrame(() => requestAnimationFrame(() => animate(AT_REST, SLIDE_FALLBACK_MS, clear)));
    });
  }

  return { width, draw, blockScrolling, clear, springBack, slide };
}
