/*
 * Decides which of three sidebar layouts fits the device and builds a drawing function for each.
 * The desktop layout is built at once; the other two are fetched on their first drawing and show a
 * placeholder meanwhile. They all get the same context, so the search bar and the chat list move
 * between them.
 */
import { isPhoneWidth, isStandaloneDisplay } from "../../../core/platform/device/device-traits";
import { createDesktopSidebar } from "./desktop";
import type { SidebarSurface, SidebarSurfaceContext } from "./surface";
import { createSurfaceSlot, type SurfaceSlotOptions } from "./surface-slot";

export type SidebarLayout = "mobile" | "standalone" | "desktop";

export function detectSidebarLayout(): SidebarLayout {
  // Width is asked first, so an installed app on a phone gets the mobile layout and not the
  // standalone one.
  if (isPhoneWidth()) return "mobile";
  return isStandaloneDisplay() ? "standalone" : "desktop";
}

/** Draws a placeholder, and no header, until the layout has arrived. */
function lazySurface(options: SurfaceSlotOptions<SidebarSurface>): SidebarSurface {
  const slot = createSurfaceSlot(options);
  // get() both starts the load and gives its result, so it has to be called on each pass, even
  // while only the placeholder can be drawn.
  return (model) => slot.get()?.(model) ?? { top: [], body: slot.renderPlaceholder() };
}

/** The sidebar is first drawn under the sign-in page, so a layout's module is there before anyone looks. */
export function createSidebarLayouts(
  context: SidebarSurfaceContext,
  redraw: () => void,
): Record<SidebarLayout, SidebarSurface> {
  const mountSidebarMobile = lazySurface({
    // The layout is created inside the fetch, so its elements are built once per load and not on
    // each drawing.
    fetchSurface: async () => (await import("./mobile")).createMobileSidebar(context),
    className: "sidebar-mobile-loading",
    loadingText: "Загрузка панели…",
    failureText: "Не удалось загрузить боковую панель",
    redraw,
  });
  const mountSidebarStandalone = lazySurface({
    fetchSurface: async () => (await import("./standalone")).createStandaloneSidebar(context),
    className: "sidebar-standalone-loading",
    loadingText: "Загрузка PWA-панели…",
    failureText: "Не удалось загрузить PWA-панель",
    redraw,
  });
  return {
    mobile: mountSidebarMobile,
    standalone: mountSidebarStandalone,
    desktop: createDesktopSidebar(context, redraw),
  };
}
