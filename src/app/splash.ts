import { prefersReducedMotion } from "../core/platform/device/media-query";

/** Counted from the page's start, so that a fast boot does not flash the splash. */
const SPLASH_SHOWN_MS = 420;
const SPLASH_FADE_MS = 260;

export function fadeSplash(root: HTMLElement): void {
  const splash = root.querySelector(".boot");
  if (!splash) return;
  const fade = () => {
    splash.classList.add("boot-out");
    splash.setAttribute("aria-hidden", "true");
    setTimeout(() => splash.remove(), prefersReducedMotion() ? 0 : SPLASH_FADE_MS);
  };
  setTimeout(fade, Math.max(0, Math.round(SPLASH_SHOWN_MS - performance.now())));
}
