import type { ChatPrefs } from "../../../core/model/frames/contact-frames";
import type { Send } from "../../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { Store } from "../../../core/store";
import { type ChatFoldersState, saveChatFoldersForUser } from "../../../persistence/stores/chat-folders";
import {
  normalizeArchivedList,
  normalizePins,
  saveArchivedForUser,
  savePinsForUser,
} from "../../../persistence/stores/chat-lists";
import { keepUnsentPrefs } from "../../../persistence/stores/unsent-prefs";

interface ChatPrefsServices {
  store: Store;
  send: Send;
}

// How the user arranges the list of chats follows the account: each change is saved on this device and told to the
// server, at the next sign-in if need be. From then on the server's copy replaces the device's.

function tellServer({ store, send }: ChatPrefsServices, values: ChatPrefs): void {
  const state = store.get();
  if (isSignedInAndConnected(state)) send({ type: "prefs_set", values });
  else if (state.selfId) keepUnsentPrefs(state.selfId, values);
}

export function setPinnedChats(services: ChatPrefsServices, keys: string[]): void {
  const pinned = normalizePins(keys);
  services.store.set({ pinned });
  savePinsForUser(services.store.get().selfId ?? "", pinned);
  tellServer(services, { chat_pins: pinned });
}

export function setArchivedChats(services: ChatPrefsServices, keys: string[]): void {
  const archived = normalizeArchivedList(keys);
  services.store.set({ archived });
  saveArchivedForUser(services.store.get().selfId ?? "", archived);
  tellServer(services, { chat_archived: archived });
}

/** The folders are already in the state. */
export function publishChatFolders(services: ChatPrefsServices): void {
  const { selfId, sidebarFolderId, chatFolders } = services.store.get();
  const folders: ChatFoldersState = { v: 1, active: sidebarFolderId, folders: chatFolders };
  saveChatFoldersForUser(selfId ?? "", folders);
  tellServer(services, { chat_folders: folders });
}
