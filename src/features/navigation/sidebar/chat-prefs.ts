import type { ChatPrefs } from "../../../core/model/frames/contact-frames";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { Store } from "../../../core/store";
import type { ChatFoldersState } from "../../../persistence/stores/chat-folders";
import { normalizeArchivedList, normalizePins } from "../../../persistence/stores/chat-lists";
import { keepUnsentPrefs } from "../../../persistence/stores/unsent-prefs";

interface ChatPrefsServices {
  store: Store;
  send: Send;
}

// How the user arranges the list of chats follows the account: the server is told of each change, at the next sign-in
// if need be. From then on its copy replaces the device's.

function tellServer({ store, send }: ChatPrefsServices, values: ChatPrefs): void {
  const state = store.get();
  if (isSignedInAndConnected(state)) send({ type: "prefs_set", values });
  else if (state.selfId) keepUnsentPrefs(state.selfId, values);
}

export function setPinnedChats(services: ChatPrefsServices, keys: string[]): void {
  const pinned = normalizePins(keys);
  services.store.set({ pinned });
  tellServer(services, { chat_pins: pinned });
}

export function setArchivedChats(services: ChatPrefsServices, keys: string[]): void {
  const archived = normalizeArchivedList(keys);
  services.store.set({ archived });
  tellServer(services, { chat_archived: archived });
}

/** The folders are already in the state. */
export function publishChatFolders(services: ChatPrefsServices): void {
  const { sidebarFolderId, chatFolders } = services.store.get();
  const folders: ChatFoldersState = { v: 1, active: sidebarFolderId, folders: chatFolders };
  tellServer(services, { chat_folders: folders });
}
