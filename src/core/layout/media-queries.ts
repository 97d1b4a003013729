import { PHONE_WIDTH_QUERY } from "../platform/device/device-traits";

/**
 * The breakpoints and pointer tests that scripts share with the style sheets. On a scaled screen a window can be 600.94 px
 * wide, so the range above 600 begins at 600.02: Chromium takes 600.01 for 600.
 */
export function createMediaQueries() {
  return {
    mobileSidebarMq: matchMedia(PHONE_WIDTH_QUERY),
    floatingSidebarMq: matchMedia("(min-width: 600.02px) and (max-width: 925px)"),
    rightOverlayMq: matchMedia("(min-width: 600.02px) and (max-width: 1275px)"),
    coarsePointerMq: matchMedia("(pointer: coarse)"),
    anyFinePointerMq: matchMedia("(any-pointer: fine)"),
    hoverMq: matchMedia("(hover: hover)"),
  };
}

export type MediaQueries = ReturnType<typeof createMediaQueries>;
