/*
 * Turns each wanted width, whether stored or dragged, into an allowed one before showing it.
 * Installing restores and applies the stored width; then each move of a drag replaces the shared
 * size and applies it, and the end of the drag stores it. The style sheets get the width as a CSS
 * variable on the root element.
 */
import { clamp } from "../numbers";
import { listenMediaQueryChange, matchesMedia } from "../platform/device/media-query";
import { deviceStorage } from "../platform/storage";
import { asInteger } from "../readers";

const WIDTH_KEY = "sidebar-left-width";
const MIN_WIDTH_PX = 308;
const MAX_WIDTH_PX = 420;
const COLLAPSED_WIDTH_PX = 80;
/**
 * This is 200.2 px: a wanted 200 collapses the sidebar, while 201 is raised to the minimum of 308.
 */
const COLLAPSE_BELOW_PX = MIN_WIDTH_PX * 0.65;
const DOCKED_SIDEBAR_QUERY = "(min-width: 925.02px)";

interface SidebarWidth {
  width: number;
  collapsed: boolean;
  /** What is written to the device: 0 stands for collapsed. */
  stored: number;
}

function normalizeSidebarWidth(wantedPx: number): SidebarWidth {
  if (wantedPx < COLLAPSE_BELOW_PX) return { width: COLLAPSED_WIDTH_PX, collapsed: true, stored: 0 };
  const width = Math.round(clamp(wantedPx, MIN_WIDTH_PX, MAX_WIDTH_PX));
  return { width, collapsed: false, stored: width };
}

/** Restores the sidebar's width and lets the user change it by dragging the handle. */
export function installSidebarResize(sidebar: HTMLElement, handle: HTMLElement): void {
  const root = document.documentElement;
  const storedPx = asInteger(deviceStorage.get(WIDTH_KEY));
  let size = normalizeSidebarWidth(storedPx ?? MAX_WIDTH_PX);
  let drag: { pointerId: number; startX: number; startWidth: number } | null = null;

  function apply(): void {
    root.style.setProperty("--current-sidebar-left-width", `${size.width}px`);
    sidebar.classList.toggle("sidebar-collapsed", size.collapsed);
    // This class depends on the window as well as on the size, so a change of the query has to
    // apply the size again.
    root.classList.toggle("sidebar-left-collapsed", size.collapsed && matchesMedia(DOCKED_SIDEBAR_QUERY));
  }

  function save(): void {
    deviceStorage.set(WIDTH_KEY, String(size.stored));
  }

  function showDragging(dragging: boolean): void {
    handle.classList.toggle("is-active", dragging);
    document.body.style.cursor = dragging ? "col-resize" : "";
    document.body.style.userSelect = dragging ? "none" : "";
  }

  function startDrag(event: PointerEvent): void {
    if (event.button !== 0) return;
    event.preventDefault();
    const startWidth = sidebar.getBoundingClientRect().width || size.width;
    drag = { pointerId: event.pointerId, startX: event.clientX, startWidth };
    showDragging(true);
    // The browser releases the capture by itself when the pointer goes up or is cancelled.
    handle.setPointerCapture(event.pointerId);
  }

  function moveDrag(event: PointerEvent): void {
    if (!drag || drag.pointerId !== event.pointerId) return;
    // Counted from the start of the drag, not from the last move, so that what the limits cut off
    // is not lost. From 80 px, a move of 120 px to the right still gives 80, and one of 121 px
    // gives 308.
    size = normalizeSidebarWidth(drag.startWidth + event.clientX - drag.startX);
    apply();
  }

  function endDrag(event: PointerEvent): void {
    if (!drag || drag.pointerId !== event.pointerId) return;
    drag = null;
    showDragging(false);
    save();
  }

  apply();
  // Replaces an entry that had to be corrected, as 250 by 308. Without an entry nothing is
  // written, and the default of 420 is stored only if a drag ends there.
  if (storedPx !== null && storedPx !== size.stored) save();
  listenMediaQueryChange(DOCKED_SIDEBAR_QUERY, apply);
  handle.addEventListener("pointerdown", startDrag);
  handle.addEventListener("pointermove", moveDrag);
  handle.addEventListener("pointerup", endDrag);
  handle.addEventListener("pointercancel", endDrag);
}
