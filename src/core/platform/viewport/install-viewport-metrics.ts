import { oncePerFrame } from "../../async/next-frame";
import { revealFocusedField } from "../../dom/focus";
import { getTouchPoints, isCoarsePointerUi, isIosDevice, isSafari, isStandaloneDisplay } from "../device/device-traits";
import { isPageHidden } from "../tab-probes";
import { computeViewportMetrics, IOS_KEYBOARD_GAP_PX } from "./viewport-metrics";
import { createViewportStyles } from "./viewport-styles";

/** How long after a tap on a field iOS may still be bringing up its keyboard. */
const FIELD_TOUCH_WINDOW_MS = 1200;
/** An iPhone that comes back from another app's keyboard grows within this time, and tells nobody (WebKit bug 317749). */
const LATE_GROWTH_MS = [100, 400, 900];
/** Safari rounds widths, such as those under a page zoom: two that differ by no more than this are the same. */
const ROUNDING_PX = 1;

/** Keeps the usable height, the keyboard and the safe area in style variables. Returns the function that stops it. */
export function installViewportMetrics(mount: HTMLElement): () => void {
  const root = document.documentElement;
  const ios = isIosDevice();
  const standalone = isStandaloneDisplay();
  const styles = createViewportStyles(mount, ios);
  const listeners = new AbortController();
  const { schedule, cancel } = oncePerFrame(update);
  let stable = { width: 0, height: 0 };
  let lastAppliedHeight = 0;
  let fieldFocusedAt = 0;
  let fieldPressedAt = 0;

  function update(): void {
    const sizes = readSizes(ios);
    root.classList.toggle("is-pinched", sizes.isPinched);
    const width = sizes.isPinched ? root.clientWidth : window.innerWidth;
    // A keyboard never changes the width, and without a touch screen a shorter window is just a shorter window.
    const wasResized = Math.abs(width - stable.width) > ROUNDING_PX || (!ios && getTouchPoints() === 0);
    if (wasResized) forgetStableHeight();

    const metrics = computeViewportMetrics({
      ...sizes,
      ios,
      standalone,
      stableHeight: stable.height,
      lastAppliedHeight,
      focused: isTextEntry(document.activeElement),
      justTouchedField: Date.now() - Math.max(fieldFocusedAt, fieldPressedAt) <= FIELD_TOUCH_WINDOW_MS,
    });
    // Safari rounds the sizes of an enlarged page, and moves it, as the user's fingers do. There the app changes only when
    // the screen is turned, or when a closing keyboard leaves it much more room.
    if (sizes.isPinched && !wasResized && metrics.height < lastAppliedHeight + IOS_KEYBOARD_GAP_PX) return;
    styles.apply(metrics);
    // iOS moves the page again after its keyboard has come up. A mere press may begin a scroll, which must not be undone.
    const justFocused = Date.now() - fieldFocusedAt <= FIELD_TOUCH_WINDOW_MS;
    if (metrics.keyboard && (justFocused || metrics.height < lastAppliedHeight)) revealFocusedField();
    lastAppliedHeight = metrics.height;
    if (metrics.keyboard) return;
    if (metrics.leftMovedUp) window.scrollTo(0, 0);
    stable = { width, height: Math.max(sizes.windowHeight, sizes.documentHeight) || stable.height };
  }

  function forgetStableHeight(): void {
    stable = { width: 0, height: 0 };
  }

  /** Any other update could scroll a page back to its field while the user is already reading on. */
  function followLateGrowth(): void {
    if (!listeners.signal.aborted && wholePx(window.visualViewport?.height) > lastAppliedHeight) schedule();
  }

  function onVisibilityChange(): void {
    if (isPageHidden()) return;
    schedule();
    if (ios) for (const delay of LATE_GROWTH_MS) setTimeout(followLateGrowth, delay);
  }

  function onFocusChange({ type, target }: Event): void {
    if (isTextEntry(target)) fieldFocusedAt = type === "focusin" ? Date.now() : 0;
    schedule();
  }

  function onPress({ target }: Event): void {
    if (isTextEntry(target)) fieldPressedAt = Date.now();
  }

  function listen(target: EventTarget | null, types: string[], listener: (event: Event) => void): void {
    for (const type of types) target?.addEventListener(type, listener, { passive: true, signal: listeners.signal });
  }

  root.classList.toggle("is-ios", ios);
  root.classList.toggle("is-standalone", standalone);
  listen(window, ["orientationchange"], forgetStableHeight);
  listen(window, ["resize", "pageshow", "orientationchange"], schedule);
  listen(window.visualViewport, ["resize", "scroll"], schedule);
  listen(document, ["focusin", "focusout"], onFocusChange);
  listen(document, ["pointerdown", "touchstart"], onPress);
  listen(document, ["visibilitychange"], onVisibilityChange);
  schedule();

  return () => {
    listeners.abort();
    cancel();
    styles.clear();
    root.classList.remove("is-ios", "is-standalone", "is-pinched");
  };
}

function isTextEntry(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.matches("input, textarea") || target.isContentEditable);
}

function readSizes(ios: boolean) {
  const root = document.documentElement;
  const visual = window.visualViewport;
  // Zooming in with a touchpad makes the visual viewport smaller as well, but covers nothing of the page. Phones have
  // another scale than 1 at rest too, as where they show the desktop site.
  const scale = visual?.scale ?? 1;
  const pinch = readPinch(visual);
  const isPinched = pinch > 1;
  return {
    isPinched,
    windowHeight: wholePx(isPinched ? root.clientHeight : window.innerHeight),
    documentHeight: wholePx(root.clientHeight),
    screenHeight: Math.max(wholePx(screen.height), wholePx(screen.availHeight), ios ? wholePx(window.outerHeight) : 0),
    visualHeight: wholePx((visual?.height ?? 0) * (isCoarsePointerUi() ? pinch : scale)),
    visualTop: wholePx(visual?.offsetTop || visual?.pageTop),
    scale,
    safeBottomRaw: wholePx(Number.parseFloat(getComputedStyle(root).getPropertyValue("--safe-bottom-raw"))),
  };
}

/**
 * How far two fingers have enlarged the page in Safari, which takes that out of the window's size as well
 * (WebKit/WebKit#59356). Only the document keeps its own.
 */
function readPinch(visual: VisualViewport | null): number {
  if (!visual || visual.scale <= 1 || !isSafari()) return 1;
  // The scale alone can't tell: on an iPhone, the zoom from Safari's menu may be part of it.
  const { clientWidth } = document.documentElement;
  return visual.width < clientWidth - ROUNDING_PX ? clientWidth / visual.width : 1;
}

function wholePx(size: number | undefined): number {
  return Math.max(0, Math.round(size || 0));
}
