/*
 * Sets up what a click in the chat leads to. The guard, the selection and the deferred actions are
 * created first, handed to the click feature, and then returned for the gestures and other areas.
 */
import { createChatClickFeature } from "../../chat/actions/chat-clicks";
import { createChatClickGuard } from "../../chat/gestures/click-guard";
import { createChatSelectionFeature } from "../../chat/selection/chat-selection";
import type { AppContext } from "../app-context";
import { createChatSurfaceDeferredLoader, createChatSurfaceMediaLoader } from "./chat-actions-loader";

/** Selecting messages, and what clicks inside the open chat do. */
export function wireChatClicks(app: AppContext) {
  const { store, layout, features, markUserActivity } = app;
  // Tied to the chat's element, and created once per wiring: the message gestures later receive
  // this instance too.
  const chatClickGuard = createChatClickGuard(layout.chat);
  const chatSelectionFeature = createChatSelectionFeature({ store });
  const chatSurfaceActions = createChatSurfaceDeferredLoader(app);

  // Only the deferred set is returned below; the media actions belong to this click feature alone.
  createChatClickFeature({
    store,
    layout,
    clickGuard: chatClickGuard,
    selection: chatSelectionFeature,
    deferredActions: chatSurfaceActions,
    mediaActions: createChatSurfaceMediaLoader(app),
    navigation: features.pageNavigationFeature,
    requestMoreHistory: features.historyFeature.requestMoreHistory,
    retryHistoryForSelected: features.historyFeature.forceRetrySelected,
    scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
    markUserInput: markUserActivity,
    chatSearch: features.chatSearchUiFeature,
  }).install();
  return { chatClickGuard, chatSelectionFeature, chatSurfaceActions };
}
