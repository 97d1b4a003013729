import { createChatSearchSyncFeature } from "../../../chat/search/search-sync";
import type { AppContext } from "../../app-context";
import { createChatSearchUiLoader } from "./chat-search-loader";

/** The search inside the open chat. Its hits are kept current at once; its controls load on first use. */
export function wireChatSearch({ store, layout, features, showToast }: AppContext) {
  return {
    chatSearchSyncFeature: createChatSearchSyncFeature({ store }),
    chatSearchUiFeature: createChatSearchUiLoader({
      store,
      chatRoot: layout.chat,
      showToast,
      whenChatDrawn: (callback) => features.openChat.whenLoaded(callback),
      scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
      jumpToChatMsgIdx: features.chatJumpFeature.jumpToChatMsgIdx,
      scrollToChatMsgIdx: features.chatJumpFeature.scrollToChatMsgIdx,
      ensureIndexVisible: features.virtualHistoryFeature.ensureIndexVisible,
    }),
  };
}
