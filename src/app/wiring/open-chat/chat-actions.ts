/*
 * Connects clicks in the open chat to the features that answer them. The click guard, the
 * selection and the deferred actions are created and provided here, so that other features share
 * the same instances, while the media loader goes to the click feature alone.
 */
import { createChatClickFeature } from "../../../chat/actions/chat-clicks";
import { createChatClickGuard } from "../../../chat/gestures/click-guard";
import { createChatSelectionFeature } from "../../../chat/selection/chat-selection";
import type { AppContext } from "../../app-context";
import { createChatSurfaceDeferredLoader, createChatSurfaceMediaLoader } from "../../loaders/chat/chat-action-sets";

/** Selecting messages, and what clicks inside the open chat do. The gestures follow at idle time. */
export function wireChatActions(app: AppContext): void {
  const { store, layout, media, features, provide, markUserActivity } = app;

  // The arguments are evaluated before the call, so the guard, the selection and the deferred
  // actions are already provided when `install` runs.
  createChatClickFeature({
    store,
    layout,
    media,
    clickGuard: provide("chatClickGuard", createChatClickGuard()),
    selection: provide("chatSelectionFeature", createChatSelectionFeature({ store })),
    deferredActions: provide("chatSurfaceActions", createChatSurfaceDeferredLoader(app)),
    mediaActions: createChatSurfaceMediaLoader(app),
    navigation: features.pageNavigationFeature,
    requestMoreHistory: features.historyFeature.requestMoreHistory,
    retryHistoryForSelected: features.historyFeature.forceRetrySelected,
    scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
    markUserInput: markUserActivity,
    chatSearch: features.chatSearchUiFeature,
  }).install();
}
