const WIDE_WIDTH_PX = 1180;
/** Keeps the mode from flickering while the window is dragged across the threshold. */
const WIDE_HYSTERESIS_PX = 24;
const WIDE_ON_PX = WIDE_WIDTH_PX + WIDE_HYSTERESIS_PX;

export function getMessageView(): "bubble" {
  return "bubble";
}

/** Tells the style sheets how messages are laid out. Called at start and on every resize. */
export function applyMessageView(): void {
  const root = document.documentElement;
  // Asking for the client width makes the browser lay the page out, which a wide window can do without.
  const width = window.innerWidth >= WIDE_ON_PX ? window.innerWidth : Math.max(window.innerWidth, root.clientWidth);
  root.setAttribute("data-msg-view", getMessageView());
  root.removeAttribute("data-msg-view-auto");
  if (width >= WIDE_ON_PX) root.setAttribute("data-msg-wide", "1");
  if (width <= WIDE_WIDTH_PX - WIDE_HYSTERESIS_PX) root.removeAttribute("data-msg-wide");
}
