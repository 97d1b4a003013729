import { PHONE_WIDTH_QUERY } from "../platform/device/device-traits";

/** The breakpoints and pointer tests that scripts share with the style sheets. */
export function createMediaQueries() {
  return {
    mobileSidebarMq: matchMedia(PHONE_WIDTH_QUERY),
    floatingSidebarMq: matchMedia("(min-width: 601px) and (max-width: 925px)"),
    rightOverlayMq: matchMedia("(min-width: 601px) and (max-width: 1275px)"),
    coarsePointerMq: matchMedia("(pointer: coarse)"),
    anyFinePointerMq: matchMedia("(any-pointer: fine)"),
    hoverMq: matchMedia("(hover: hover)"),
  };
}

export type MediaQueries = ReturnType<typeof createMediaQueries>;
