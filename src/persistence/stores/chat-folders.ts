/*
 * Holds the user's chat folders and the choice of the one shown in the sidebar, both in storage
 * and in the app state. Reading, writing and changing the state all go through
 * `normalizeChatFolders`, so the same limits and fallbacks apply on each path. Changes made here
 * and changes from another source differ only in the stamp they leave in `sidebarSync`.
 */
import { cutText } from "../../core/bounded-text";
import { uniqueBy } from "../../core/lists";
import type { AppState, ChatFolder } from "../../core/model/app-state";
import { type SourceOptions, stampFromSource, stampLocalChange } from "../../core/model/state/sync-stamps";
import type { SyncStatus } from "../../core/model/sync-status";
import { asList, asRecord, asText } from "../../core/readers";
import { isConversationKey, readKeyList } from "./stored-keys";
import { createUserStore } from "./user-store";

export const MAX_FOLDERS = 20;
const MAX_CHATS_PER_FOLDER = 500;
const MAX_TITLE_LENGTH = 32;
const MAX_EMOJI_LENGTH = 16;
const FOLDER_ID = /^[a-z0-9_-]{1,40}$/;
/**
 * These ids are reserved: a folder of the same name could not be told from the built-in view in
 * `active`.
 */
const BUILT_IN_FOLDER_IDS = ["all", "archive"];

export interface ChatFoldersState {
  v: 1;
  /** "all", "archive" or the id of one of the folders. */
  active: string;
  folders: ChatFolder[];
}

type FoldersChange = Omit<ChatFoldersState, "v">;

function readChatKeys(value: unknown): string[] {
  // Keys that name no conversation are removed before the cut, so they take up none of the 500
  // places.
  return readKeyList(value).filter(isConversationKey).slice(0, MAX_CHATS_PER_FOLDER);
}

/**
 * Only a bad or reserved id costs the whole folder. An empty title gets a default, a long one is
 * cut, and an emoji that is too long is left out, not cut. A chat that is both included and
 * excluded stays excluded only.
 */
function normalizeChatFolder(value: unknown): ChatFolder | null {
  const record = asRecord(value);
  const id = asText(record.id).toLowerCase();
  if (!FOLDER_ID.test(id) || BUILT_IN_FOLDER_IDS.includes(id)) return null;
  const emoji = asText(record.emoji);
  const exclude = readChatKeys(record.exclude);
  return {
    id,
    title: cutText(asText(record.title), MAX_TITLE_LENGTH) || "Папка",
    ...(emoji && emoji.length <= MAX_EMOJI_LENGTH && { emoji }),
    include: readChatKeys(record.include).filter((key) => !exclude.includes(key)),
    exclude,
  };
}

/**
 * Ids are compared in lower case, as `normalizeChatFolder` stores them, so "Work" finds the folder
 * "work".
 */
function resolveActiveId(value: unknown, folders: readonly ChatFolder[]): string {
  const id = asText(value).toLowerCase();
  return BUILT_IN_FOLDER_IDS.includes(id) || folders.some((folder) => folder.id === id) ? id : "all";
}

export function normalizeChatFolders(value: unknown): ChatFoldersState {
  const record = asRecord(value);
  const valid = asList(record.folders)
    .map(normalizeChatFolder)
    .filter((folder) => folder !== null);
  const folders = uniqueBy(valid, (folder) => folder.id).slice(0, MAX_FOLDERS);
  // The active id is checked against the folders that are left after the cut. If it named a 21st
  // folder, "all" is shown instead.
  return { v: 1, active: resolveActiveId(record.active, folders), folders };
}

export const {
  load: loadChatFoldersForUser,
  save: saveChatFoldersForUser,
  share: shareChatFolders,
} = createUserStore<ChatFoldersState>({
  keyPrefix: "tolvira_chat_folders_v1",
  version: 1,
  read: normalizeChatFolders,
  // The default view without folders holds nothing worth storing and gives null. An active
  // "archive" is written even when there are no folders.
  write(value) {
    const { active, folders } = normalizeChatFolders(value);
    return folders.length > 0 || active !== "all" ? { active, folders } : null;
  },
});

/**
 * `change` replaces both the folders and the active id, so a caller must pass the part that it
 * wants to keep, as `setSidebarFolder` does.
 */
function withFolders(state: AppState, change: FoldersChange, sidebarSync: SyncStatus): AppState {
  const { active, folders } = normalizeChatFolders(change);
  return { ...state, chatFolders: folders, sidebarFolderId: active, sidebarSync };
}

export function applyChatFoldersFromSource(state: AppState, change: FoldersChange, options?: SourceOptions): AppState {
  return withFolders(state, change, stampFromSource(state.sidebarSync, options));
}

export function applyChatFoldersLocal(state: AppState, change: FoldersChange): AppState {
  return withFolders(state, change, stampLocalChange(state.sidebarSync));
}

/** An unknown id shows all chats. Gives back the very same state when nothing changes. */
export function setSidebarFolder(state: AppState, id: string): AppState {
  // The id is resolved before the comparison, so an unknown one while "all" is shown changes
  // nothing and leaves no stamp of a local change.
  const active = resolveActiveId(id, state.chatFolders);
  return active === state.sidebarFolderId
    ? state
    : applyChatFoldersLocal(state, { active, folders: state.chatFolders });
}
