/*
 * Turns what the user does in the sidebar into store changes: choosing a folder, typing a search,
 * unfolding the archive. A change of folder is also published, which reads the store again and
 * therefore has to come after the update.
 */
import type { Send } from "../../../core/model/frames/gateway-message";
import { setSidebarArchiveOpen, setSidebarQuery } from "../../../core/model/state/sidebar";
import type { Store } from "../../../core/store";
import { setSidebarFolder } from "../../../persistence/stores/chat-folders";
import { publishChatFolders } from "./chat-prefs";
import { markSidebarScrollReset } from "./scroll-reset";

interface SidebarActionsOptions {
  store: Store;
  sidebarBody: HTMLElement;
  send: Send;
}

export function createSidebarActions({ store, sidebarBody, send }: SidebarActionsOptions) {
  function onSetSidebarFolderId(folderId: string): void {
    const next = setSidebarFolder(store.get(), folderId);
    // `setSidebarFolder` hands back the same state object when nothing changes, so choosing the
    // current folder again neither updates the store nor sends a frame.
    if (next === store.get()) return;
    store.set(() => next);
    publishChatFolders({ store, send });
  }

  function onSetSidebarQuery(query: string): void {
    if (query !== store.get().sidebarQuery) store.set((state) => setSidebarQuery(state, query));
  }

  function onToggleSidebarArchive(): void {
    const open = !store.get().sidebarArchiveOpen;
    // The archive unfolds above the list, out of sight for whoever has scrolled down.
    if (open) markSidebarScrollReset(sidebarBody);
    store.set((state) => setSidebarArchiveOpen(state, open));
  }

  return { onSetSidebarFolderId, onSetSidebarQuery, onToggleSidebarArchive };
}

export type SidebarActions = ReturnType<typeof createSidebarActions>;
