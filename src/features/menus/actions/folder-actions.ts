/*
 * Builds the menu actions that create, fill, rename and delete chat folders. An action finds its
 * folder in the store, works out a complete new folder list and hands it to one shared step, which
 * writes the list to the store and then publishes it. Questions to the user come after the checks
 * that could refuse the action, so nobody types an answer in vain.
 */
import { requireSignedIn } from "../../../core/guards";
import { withMembership } from "../../../core/lists";
import type { ChatFolder } from "../../../core/model/app-state";
import { conversationKey, normalizeChatTarget } from "../../../core/model/chat-target";
import { applyChatFoldersLocal, MAX_FOLDERS } from "../../../persistence/stores/chat-folders";
import { publishChatFolders } from "../../navigation/sidebar/chat-prefs";
import type { DeviceActions, MenuServices } from "./menu-services";

function newFolderId(folders: readonly ChatFolder[]): string {
  const id = `f_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 6)}`;
  // The id joins the time in base 36 to at most four random characters, and may be shorter: a
  // random 0.5 reads "0.i" in base 36 and adds only "i". On a clash with a listed folder a new id
  // is drawn.
  return folders.some((folder) => folder.id === id) ? newFolderId(folders) : id;
}

type Services = Pick<MenuServices, "store" | "send" | "showToast">;

/** The browser's questions hold the page until they are answered, so the folders cannot change under them. */
export function folderActions({ store, send, showToast }: Services) {
  /** When the active folder is not among `folders`, the sidebar goes back to all chats. */
  function commit(folders: ChatFolder[], active = store.get().sidebarFolderId): void {
    // The store comes first: publishing is handed the store and not the list, so the new folders
    // must already be there.
    store.set((state) => applyChatFoldersLocal(state, { active, folders }));
    publishChatFolders({ store, send });
  }

  function update(folder: ChatFolder, change: Partial<ChatFolder>): void {
    // The match is by identity, so `folder` must be the object now in the store. A stale copy
    // would match nothing and the list would be committed unchanged.
    commit(store.get().chatFolders.map((listed) => (listed === folder ? { ...folder, ...change } : listed)));
  }

  function findFolder(folderId: string): ChatFolder | undefined {
    return store.get().chatFolders.find(({ id }) => id === folderId);
  }

  function askTitle(question: string, current: string): string | undefined {
    // Cancelling gives undefined and a blank answer gives an empty string with a warning; callers
    // stop on both with one falsy check.
    const title = prompt(question, current)?.trim();
    if (title === "") showToast("Пустое название папки", { kind: "warn" });
    return title;
  }

  return {
    folder_create(target) {
      if (!requireSignedIn(store)) return;
      const { chatFolders } = store.get();
      if (chatFolders.length >= MAX_FOLDERS) return showToast(`Лимит папок: ${MAX_FOLDERS}`, { kind: "warn" });
      const title = askTitle("Название папки", "");
      if (!title) return;
      const chat = normalizeChatTarget(target);
      const id = newFolderId(chatFolders);
      // Passing the new id as the active folder opens it at once. With no usable chat in the
      // target the folder starts empty.
      commit([...chatFolders, { id, title, include: chat ? [conversationKey(chat)] : [], exclude: [] }], id);
      showToast("Папка создана", { kind: "success" });
    },

    folder_toggle(target, folderId) {
      const chat = normalizeChatTarget(target);
      const folder = findFolder(folderId);
      if (!chat || !folder) return;
      const key = conversationKey(chat);
      // The last argument is the membership wanted: a chat already in `include` gives false and is
      // taken out, another gives true and is added.
      update(folder, { include: withMembership(folder.include, key, !folder.include.includes(key)) });
    },

    folder_rename(_, folderId) {
      // Being signed out gives false and an unknown id gives undefined; both skip the question and
      // end at the same title check as a cancelled prompt.
      const folder = requireSignedIn(store) && findFolder(folderId);
      const title = folder && askTitle("Новое название папки", folder.title);
      if (!title) return;
      update(folder, { title });
      showToast("Папка переименована", { kind: "success" });
    },

    folder_delete(_, folderId) {
      const folder = requireSignedIn(store) && findFolder(folderId);
      if (!folder || !confirm(`Удалить папку «${folder.title}»?`)) return;
      // The active id is passed on as it stands, even when it names the deleted folder; `commit`
      // covers that case.
      commit(store.get().chatFolders.filter((listed) => listed !== folder));
      showToast("Папка удалена", { kind: "success" });
    },
  } satisfies Partial<DeviceActions>;
}
