import type { AppState } from "../../../core/model/app-state";
import type { ChatPrefs } from "../../../core/model/frames/contact-frames";
import type { Send } from "../../../core/model/frames/gateway-message";
import type { Store } from "../../../core/store";
import { normalizeArchivedList, normalizePins } from "../../../persistence/stores/chat-lists";
import { keepUnsentPrefs, sendPrefs, takeDoubtfulParts } from "../../../persistence/stores/unsent-prefs";

interface ChatPrefsServices {
  store: Store;
  send: Send;
}

// How the user arranges the list of chats follows the account: the server is told of each change, at the next sign-in
// if need be. From then on its copy replaces the device's.

const readPart = {
  chat_pins: ({ pinned }: AppState): ChatPrefs => ({ chat_pins: pinned }),
  chat_archived: ({ archived }: AppState): ChatPrefs => ({ chat_archived: archived }),
  chat_folders: ({ sidebarFolderId, chatFolders }: AppState): ChatPrefs => ({
    chat_folders: { v: 1, active: sidebarFolderId, folders: chatFolders },
  }),
};

type Part = keyof typeof readPart;

function tellServer({ store, send }: ChatPrefsServices, part: Part): void {
  const state = store.get();
  const values = readPart[part](state);
  if (!state.selfId) return;
  if (state.authed) sendPrefs(send, state.selfId, values);
  else keepUnsentPrefs(state.selfId, values);
}

/** The server does not answer, so what it was told last may have been lost with the connection, and is told again. */
export function onChatPrefsDisconnect(store: Store, aliveAt: number): void {
  const state = store.get();
  const userId = state.selfId ?? "";
  const doubtful = takeDoubtfulParts(userId, aliveAt);
  for (const [part, read] of Object.entries(readPart)) {
    if (doubtful.includes(part)) keepUnsentPrefs(userId, read(state));
  }
}

export function setPinnedChats(services: ChatPrefsServices, keys: string[]): void {
  services.store.set({ pinned: normalizePins(keys) });
  tellServer(services, "chat_pins");
}

export function setArchivedChats(services: ChatPrefsServices, keys: string[]): void {
  services.store.set({ archived: normalizeArchivedList(keys) });
  tellServer(services, "chat_archived");
}

/** The folders are already in the state. */
export function publishChatFolders(services: ChatPrefsServices): void {
  tellServer(services, "chat_folders");
}
