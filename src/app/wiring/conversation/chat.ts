import { createAuxMounts } from "../../../chat/bars/aux-mounts";
import { createChatScrollFeature } from "../../../chat/host/chat-scroll";
import { createPinnedMessagesUiActions } from "../../../chat/pins/pinned-actions";
import { createChatBottom } from "../../../chat/scroll/chat-bottom";
import { createChatJumpFeature } from "../../../chat/scroll/chat-jump";
import { createVirtualHistoryFeature } from "../../../chat/scroll/virtual-history";
import { preloadChatSurfaces } from "../../../chat/surfaces";
import { scheduleIdle } from "../../../core/async/idle";
import { virtualLimitsFor } from "../../../persistence/history/virtual-window";
import { savePinnedMessagesForUser } from "../../../persistence/stores/pinned-messages";
import type { AppContext } from "../../app-context";
import { createChatRendererLoader } from "../../loaders/chat/chat-renderer";

/** Drawing the open conversation, and moving about in it. */
export function wireChat({ store, layout, deviceCaps, features, provide }: AppContext): void {
  const { chatHost } = layout;
  const { historyFeature, readReceiptsFeature: receipts } = features;
  const limits = virtualLimitsFor(deviceCaps);

  const auxMounts = createAuxMounts(async () =>
    (await import("../../../chat/bars/aux-surface")).createChatAuxSurface(),
  );
  provide("chatRenderer", createChatRendererLoader(store, { layout, limits, auxMounts }));
  const virtualHistory = provide("virtualHistoryFeature", createVirtualHistoryFeature({ store, chatHost, limits }));

  const { maybeRecordLastRead } = receipts;
  const bottom = provide("chatBottom", createChatBottom({ store, layout, maybeRecordLastRead }));
  const jump = provide("chatJumpFeature", createChatJumpFeature({ chatHost }));
  layout.chatJump.addEventListener("click", () => jump.jumpToBottom(bottom.scheduleChatJumpVisibility));
  provide(
    "pinnedMessagesUiActions",
    createPinnedMessagesUiActions({
      store,
      jumpToDrawnMessage: jump.jumpToDrawnMessage,
      persistPinnedMessages: savePinnedMessagesForUser,
    }),
  );

  createChatScrollFeature({
    store,
    layout,
    maybeRecordLastRead,
    recordRoomLastReadEntry: receipts.recordRoomLastReadEntry,
    maybeSendMessageRead: receipts.maybeSendMessageRead,
    scheduleChatJumpVisibility: bottom.scheduleChatJumpVisibility,
    maybeUpdateVirtualWindow: virtualHistory.maybeUpdateVirtualWindow,
    maybeAutoLoadMoreHistory: historyFeature.maybeAutoLoadMoreOnScroll,
    maybeAutoFillHistoryViewport: historyFeature.maybeFillViewport,
    scheduleAutoFetchVisiblePreviews: features.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews,
  }).install();

  // Fetched ahead of their first use, so that no placeholder flashes and shifts the lines.
  const preloadSurfaces = () => void Promise.all([preloadChatSurfaces(), auxMounts.loadChatAuxSurface()]);
  store.once(
    (state) => state.authed,
    () => scheduleIdle(preloadSurfaces),
  );
}
