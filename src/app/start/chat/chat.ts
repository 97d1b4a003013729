/*
 * Sets up what the open conversation needs at the start, and leaves its drawing code to a module
 * that loads later. The renderer loader, the jump feature and the virtual history share one chat
 * host, and the window limits are worked out once from the device.
 */
import { createChatBottom } from "../../../chat/scroll/chat-bottom";
import { createChatJumpFeature } from "../../../chat/scroll/chat-jump";
import { createVirtualHistoryFeature } from "../../../chat/scroll/virtual-history";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
import { virtualLimitsFor } from "../../../persistence/history/virtual-window";
import type { AppContext } from "../../app-context";
import { createChatRendererLoader } from "./chat-renderer-loader";

/** Drawing the open conversation, and moving about in it. */
export function wireChat(app: AppContext) {
  const { store, layout, deviceCaps } = app;
  const { chatHost } = layout;
  const limits = virtualLimitsFor(deviceCaps);

  // The later code gets the same limits object as the virtual history below, so both work with one
  // set of limits.
  const openChat = recoverableModule("chat_renderer", async () =>
    (await import("../../later/open-chat")).wireOpenChat(app, limits),
  );
  const chatRenderer = createChatRendererLoader({ store, chatHost, openChat });
  const chatBottom = createChatBottom({ store, layout });
  // Until the open chat has loaded, this drawRest does nothing.
  const chatJumpFeature = createChatJumpFeature({ chatHost, drawRest: chatRenderer.drawRest });
  layout.chatJump.addEventListener("click", () => chatJumpFeature.jumpToBottom(chatBottom.scheduleChatJumpVisibility));
  return {
    openChat,
    chatRenderer,
    virtualHistoryFeature: createVirtualHistoryFeature({ store, chatHost, limits }),
    chatBottom,
    chatJumpFeature,
  };
}
