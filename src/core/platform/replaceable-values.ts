/** Every user's copy of the recent history has a key that begins like this. */
export const HISTORY_SNAPSHOT_PREFIX = "tolvira_chat_history_v2:";

/** Every user's list of the files in the device's cache. */
export const FILE_INDEX_PREFIX = "tolvira_file_blob_index_v3";

export const AVATAR_PREFIX = "tolvira_avatar:";
export const AVATAR_REVISION_PREFIX = "tolvira_avatar_rev:";
const FETCHED_AT = /^data:[\w/]+;fetched=(\d+);/;

/** Notes in a picture's data address that the server has it, too. A picture without the note may be the user's own. */
export function markAsFetched(dataUrl: string): string {
  return dataUrl.replace(";", `;fetched=${Date.now()};`);
}

/**
 * The keys of what the server can send again, in the order in which it gives way on a full device: pictures, the oldest
 * first, and then the copies of the history.
 */
export function listReplaceableKeys(keys: readonly string[], get: (key: string) => string | null): string[] {
  const pictures = keys
    .filter((key) => key.startsWith(AVATAR_PREFIX))
    .map((key) => ({ key, fetchedAt: Number(FETCHED_AT.exec(get(key) ?? "")?.[1]) }))
    .filter(({ fetchedAt }) => fetchedAt)
    .sort((a, b) => a.fetchedAt - b.fetchedAt);
  return [...pictures.map(({ key }) => key), ...keys.filter((key) => key.startsWith(HISTORY_SNAPSHOT_PREFIX))];
}
