const SECONDARY_BUTTON = 2;

/** The secondary button, or the primary one with Ctrl. */
export function isContextClick({ button, ctrlKey }: MouseEvent): boolean {
  return button === SECONDARY_BUTTON || (button === 0 && ctrlKey);
}

/** The browser's own answer to a held finger, which a long press has to replace. */
export function isTouchContextMenu({ button }: MouseEvent, coarsePointerMq: Pick<MediaQueryList, "matches">): boolean {
  return coarsePointerMq.matches && button !== SECONDARY_BUTTON;
}
