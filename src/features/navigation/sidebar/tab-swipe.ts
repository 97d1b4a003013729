/*
 * Turns touch gestures on the sidebar body into a change of tab. A press that passes the checks
 * creates the one current gesture, moves first decide between swipe and scroll and then drag the
 * panel, and the release either turns the tab or springs back. The gesture is dropped before an
 * animation starts, so a null gesture may mean that the panel is still moving by itself. The
 * thresholds come from the rules module and the drawing from the panel.
 */
import type { MobileSidebarTab } from "../../../core/model/app-state";
import { MOBILE_SIDEBAR_TABS } from "../../../core/model/state/sidebar";
import type { Store } from "../../../core/store";
import { createSwipePanel } from "./tab-swipe-panel";
import { classifyTravel, dragPose, isCommitted, isInEdgeZone, type Travel } from "./tab-swipe-rules";

const COOLDOWN_MS = 650;
/**
 * Applies only after the lock; before it, vertical movement is judged by classifyTravel.
 */
const VERTICAL_CANCEL_PX = 140;
const NO_SWIPE_ZONES = '.sidebar-searchbar, .sidebar-tabs, button[data-action="sidebar-close"]';

interface TabSwipeOptions {
  store: Store;
  sidebar: HTMLElement;
  sidebarBody: HTMLElement;
  mobileSidebarMq: Pick<MediaQueryList, "matches">;
  isMobileSidebarOpen: () => boolean;
  setMobileSidebarTab: (tab: MobileSidebarTab) => void;
  armSidebarClickSuppression: (ms: number) => void;
  onClearLongPress: () => void;
}

interface Gesture extends Travel {
  pointerId: number;
  startX: number;
  startY: number;
  startedAt: number;
  /** Set once the movement has proved to be a swipe. */
  lock: { panelWidth: number } | null;
}

function viewportWidth(): number {
  return document.documentElement.clientWidth || innerWidth;
}

function isSwipeSurface(target: EventTarget | null): boolean {
  if (target instanceof HTMLElement && target.isContentEditable) return false;
  return target instanceof Element && !target.closest(NO_SWIPE_ZONES);
}

/** A sideways swipe across a phone's sidebar turns to the neighbouring tab. */
export function createMobileSidebarTabSwipeFeature(options: TabSwipeOptions) {
  const { store, sidebarBody, onClearLongPress } = options;
  const panel = createSwipePanel(options.sidebar, sidebarBody);
  let gesture: Gesture | null = null;
  let cooldownUntil = 0;
  let listeners: AbortController | null = null;

  // The cooldown is checked here, before onPointerDown clears the panel, so a refused press does
  // not disturb a running slide.
  function mayStart(event: PointerEvent): boolean {
    if (store.get().modal || !options.mobileSidebarMq.matches || !options.isMobileSidebarOpen()) return false;
    if (Date.now() < cooldownUntil || event.pointerType === "mouse" || event.button !== 0) return false;
    return isSwipeSurface(event.target) && !isInEdgeZone(event.clientX, viewportWidth());
  }

  /** Leaves a running slide alone: turning the tab scrolls the list, and that must not cut the slide short. */
  function abandon(): void {
    if (gesture) panel.clear();
    gesture = null;
  }

  function onPointerDown(event: PointerEvent): void {
    if (!mayStart(event)) return;
    const { pointerId, clientX: startX, clientY: startY } = event;
    // A spring back may still be running from the last gesture. Its end would clear the panel in
    // the middle of this one.
    panel.clear();
    gesture = { pointerId, startX, startY, startedAt: Date.now(), dx: 0, dy: 0, lock: null };
  }

  // While the kind is null the gesture stays undecided and the next move asks again. For example,
  // dx -20 with dy 5 is a swipe, since 20 exceeds both 14 and 5 + 6. A scroll drops the gesture,
  // so its later moves are ignored.
  function decide(undecided: Gesture): void {
    const kind = classifyTravel(undecided);
    if (kind === "scroll") abandon();
    if (kind !== "swipe") return;
    // Measured once, so the whole drag is scaled by the same width and later moves need no layout
    // read.
    undecided.lock = { panelWidth: panel.width() };
    onClearLongPress();
    panel.blockScrolling();
  }

  function onPointerMove(event: PointerEvent): void {
    // Covers a second finger and also the lack of a gesture, as undefined equals no pointer id.
    if (gesture?.pointerId !== event.pointerId) return;
    gesture.dx = event.clientX - gesture.startX;
    gesture.dy = event.clientY - gesture.startY;
    if (!gesture.lock) {
      decide(gesture);
    } else if (Math.abs(gesture.dy) > VERTICAL_CANCEL_PX) {
      // Dropped first, so that a scroll event during the spring back finds no gesture and leaves
      // the animation alone.
      gesture = null;
      panel.springBack();
    } else {
      panel.draw(dragPose(gesture.dx, gesture.lock.panelWidth));
    }
  }

  // Direction 1 is the next tab and -1 the previous one. Past either end the lookup gives
  // undefined, and the panel returns to rest.
  function turnTab(direction: number): void {
    const tab = MOBILE_SIDEBAR_TABS[MOBILE_SIDEBAR_TABS.indexOf(store.get().mobileSidebarTab) + direction];
    if (!tab) {
      panel.springBack();
      return;
    }
    cooldownUntil = Date.now() + COOLDOWN_MS;
    options.armSidebarClickSuppression(COOLDOWN_MS);
    // The store changes only when the panel has slid out, so the old tab stays in place until
    // then.
    panel.slide(direction, () => options.setMobileSidebarTab(tab));
  }

  function onPointerUp(event: PointerEvent): void {
    if (gesture?.pointerId !== event.pointerId) return;
    const released = gesture;
    gesture = null;
    // Without a lock this was a tap or a tiny move. Otherwise the sign is reversed: a finger
    // moving left has a negative dx and asks for the next tab.
    if (!released.lock) panel.clear();
    else if (isCommitted(released, Date.now() - released.startedAt, viewportWidth())) turnTab(-Math.sign(released.dx));
    else panel.springBack();
  }

  function onScroll(): void {
    abandon();
    onClearLongPress();
  }

  function installEventListeners(): void {
    if (listeners) return;
    listeners = new AbortController();
    // One signal removes all five listeners. They are passive, so none of them can prevent native
    // scrolling; blockScrolling does that through the style instead.
    const how = { signal: listeners.signal, passive: true };
    sidebarBody.addEventListener("pointerdown", onPointerDown, how);
    sidebarBody.addEventListener("pointermove", onPointerMove, how);
    sidebarBody.addEventListener("pointerup", onPointerUp, how);
    sidebarBody.addEventListener("pointercancel", abandon, how);
    sidebarBody.addEventListener("scroll", onScroll, how);
  }

  // Clearing the panel also stops a slide on its way out, whose tab then does not turn. With
  // listeners back at null, the feature can be installed again.
  function dispose(): void {
    listeners?.abort();
    listeners = null;
    gesture = null;
    panel.clear();
  }

  return { installEventListeners, dispose };
}
