import { listenMediaQueryChange } from "../../../core/platform/device/media-query";
import { createSidebarActions } from "../../../features/navigation/sidebar/sidebar-actions";
import { createSidebarOverlayFeature } from "../../../features/navigation/sidebar/sidebar-overlay";
import type { AppContext } from "../../app-context";

/** The list of chats: its drawer on narrow screens, its filter and its archive. */
export function wireSidebar({ store, layout, media, features, send }: AppContext) {
  const sidebarOverlayFeature = createSidebarOverlayFeature({
    store,
    layout,
    media,
    isChatAtEnd: features.chatBottom.isChatAtEnd,
    scrollChatToBottom: features.chatBottom.scrollChatToBottom,
    closeRightPanel: features.pageNavigationFeature.closeRightPanel,
  });
  sidebarOverlayFeature.installEventListeners();

  // Turning a phone changes no state, yet it needs the other layout drawn and its drawer opened.
  // These listeners come after the overlay's, which close the drawer of the old width.
  const runRenderPass = () => store.notify();
  for (const query of [media.mobileSidebarMq, media.floatingSidebarMq]) query.addEventListener("change", runRenderPass);
  for (const mode of ["standalone", "fullscreen"]) listenMediaQueryChange(`(display-mode: ${mode})`, runRenderPass);

  return {
    sidebarOverlayFeature,
    sidebarActions: createSidebarActions({ store, sidebarBody: layout.sidebarBody, send }),
  };
}
