/*
 * Wires the renderer, the virtual history, scrolling and pinned messages for the open
 * conversation. The renderer is only a loader at first, and the code that draws comes with a
 * dynamic import; the other parts are built at once.
 */
import { createPinnedMessagesUiActions } from "../../../chat/pins/pinned-actions";
import { createChatBottom } from "../../../chat/scroll/chat-bottom";
import { createChatJumpFeature } from "../../../chat/scroll/chat-jump";
import { createVirtualHistoryFeature } from "../../../chat/scroll/virtual-history";
import { virtualLimitsFor } from "../../../persistence/history/virtual-window";
import type { AppContext } from "../../app-context";
import { createChatRendererLoader } from "../../loaders/chat/chat-renderer";

/** Drawing the open conversation, and moving about in it. */
export function wireChat(app: AppContext): void {
  const { store, layout, deviceCaps, provide } = app;
  const { chatHost } = layout;
  // One limits object goes to both the renderer and the virtual history, so the two cannot
  // disagree about it.
  const limits = virtualLimitsFor(deviceCaps);

  const fetchRenderer = async () => (await import("../open-chat/open-chat")).wireOpenChat(app, limits);
  provide("chatRenderer", createChatRendererLoader({ store, chatHost, fetchRenderer }));
  provide("virtualHistoryFeature", createVirtualHistoryFeature({ store, chatHost, limits }));

  const bottom = provide("chatBottom", createChatBottom({ store, layout }));
  const jump = provide("chatJumpFeature", createChatJumpFeature({ chatHost }));
  // The visibility check is handed over as a callback, so it is `jumpToBottom` that decides when
  // the button is looked at again.
  layout.chatJump.addEventListener("click", () => jump.jumpToBottom(bottom.scheduleChatJumpVisibility));
  provide(
    "pinnedMessagesUiActions",
    createPinnedMessagesUiActions({
      store,
      jumpToDrawnMessage: jump.jumpToDrawnMessage,
    }),
  );
}
