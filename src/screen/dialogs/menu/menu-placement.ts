const EDGE_MARGIN_PX = 8;
const MIN_AVAILABLE_HEIGHT_PX = 160;
const MAX_VIEWPORT_SHARE = 0.7;
const LIST_INSET_PX = 24;
const MIN_LIST_HEIGHT_PX = 120;

/** A popover ends above the composer when there is one on the screen. */
function measureBottomBound(): number {
  const composer = document.querySelector(".input-wrap")?.getBoundingClientRect();
  const shown = composer && composer.width > 0 && composer.height > 0 && composer.top > 0;
  return Math.min(window.innerHeight, shown ? composer.top : window.innerHeight) - EDGE_MARGIN_PX;
}

function limitContextMenuHeight(menu: HTMLElement, bottomBound: number): void {
  const available = Math.max(MIN_AVAILABLE_HEIGHT_PX, bottomBound - EDGE_MARGIN_PX);
  menu.style.maxHeight = `${Math.round(Math.min(available, window.innerHeight * MAX_VIEWPORT_SHARE))}px`;
  menu.style.setProperty("--ctx-list-max-h", `${Math.max(MIN_LIST_HEIGHT_PX, available - LIST_INSET_PX)}px`);
}

function clampContextMenuPosition(menu: HTMLElement, bottomBound: number): void {
  // Offsets, not the client rectangle, which the opening animation is still scaling.
  const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = menu;
  const left = Math.min(offsetLeft, window.innerWidth - EDGE_MARGIN_PX - offsetWidth);
  const lowestTop = bottomBound - offsetHeight;
  // One pixel of air, since the height is rounded: a click where the pointer rests closes the menu.
  const topAbovePointer = offsetTop - offsetHeight - 1;
  // Merely shifted up, the menu of the newest message would open with the pointer on "Удалить", its last item.
  const opensUpwards = offsetTop > lowestTop && topAbovePointer >= EDGE_MARGIN_PX;
  const top = Math.min(opensUpwards ? topAbovePointer : offsetTop, lowestTop);
  if (opensUpwards) menu.style.transformOrigin = "bottom left";
  menu.style.left = `${Math.max(EDGE_MARGIN_PX, left)}px`;
  menu.style.top = `${Math.max(EDGE_MARGIN_PX, top)}px`;
}

/** Brings a popover that stands on the page wholly into view. */
export function fitContextMenu(menu: HTMLElement): void {
  const bottomBound = measureBottomBound();
  limitContextMenuHeight(menu, bottomBound);
  clampContextMenuPosition(menu, bottomBound);
}
