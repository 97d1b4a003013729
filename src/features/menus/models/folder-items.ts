/*
 * Makes the folder items for a chat's own menu and for the general menu. The folder's id travels
 * inside the item id, after a colon.
 */
import type { AppState, ChatFolder } from "../../../core/model/app-state";
import { type ItemGroup, item } from "./menu-model";

function folderLabel({ emoji, title }: ChatFolder): string {
  return emoji ? `${emoji} ${title}` : title;
}

function createFolderItem({ selfId }: AppState) {
  // Without a signed-in account the item stays visible but disabled.
  return item("folder_create", "Создать папку…", "📁", { disabled: selfId === null });
}

/** Ticks the folders that hold the chat. */
export function chatFolderItems(state: AppState, chatKey: string): ItemGroup {
  // A folder with id 7 that includes the chat gives `folder_toggle:7` with "✓"; otherwise the icon
  // is "○".
  const toggles = state.chatFolders.map((folder) =>
    item(`folder_toggle:${folder.id}`, folderLabel(folder), folder.include.includes(chatKey) ? "✓" : "○"),
  );
  return [createFolderItem(state), ...toggles];
}

export function folderManagementGroups(state: AppState): ItemGroup[] {
  const { chatFolders, selfId } = state;
  const disabled = selfId === null;
  // With no folders the last two groups are empty, which `joinGroups` drops without leaving a
  // separator.
  return [
    [createFolderItem(state)],
    chatFolders.map((it) => item(`folder_rename:${it.id}`, `Переименовать: ${folderLabel(it)}`, "🏷️", { disabled })),
    chatFolders.map((it) =>
      item(`folder_delete:${it.id}`, `Удалить: ${folderLabel(it)}`, "🗑️", { disabled, danger: true }),
    ),
  ];
}
