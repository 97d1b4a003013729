/*
 * Packs the folders and the chosen one into a single versioned record, which serves both the local
 * copy and the frame to the server.
 */
import type { AppState } from "../../../core/model/app-state";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import { type ChatFoldersState, saveChatFoldersForUser } from "../../../persistence/stores/chat-folders";

/** Saves the folders on this device and, while online, tells the server. */
export function publishChatFolders(state: AppState, send: Send): void {
  const folders: ChatFoldersState = { v: 1, active: state.sidebarFolderId, folders: state.chatFolders };
  // The copy is filed under the user's id, so without one nothing is saved.
  if (state.selfId) saveChatFoldersForUser(state.selfId, folders);
  if (isSignedInAndConnected(state)) send({ type: "prefs_set", values: { chat_folders: folders } });
}
