import type { ChatPrefs } from "../../core/model/frames/contact-frames";
import { asRecord } from "../../core/readers";
import { normalizeChatFolders } from "./chat-folders";
import { normalizeArchivedList, normalizePins } from "./chat-lists";
import { createFieldStore } from "./user-store";

/** How a user has arranged the list of chats, from a frame or from the device. What it leaves out stays absent. */
export function readChatPrefs(value: unknown) {
  const record = asRecord(value);
  return {
    ...("chat_pins" in record && { chat_pins: normalizePins(record.chat_pins) }),
    ...("chat_archived" in record && { chat_archived: normalizeArchivedList(record.chat_archived) }),
    ...("chat_folders" in record && { chat_folders: normalizeChatFolders(record.chat_folders) }),
  };
}

/** What each user has arranged while the server could not hear of it. */
const unsentPrefs = createFieldStore<ChatPrefs>({
  keyPrefix: "tolvira_unsent_prefs_v1",
  version: 1,
  field: "prefs",
  normalize: readChatPrefs,
});

export function keepUnsentPrefs(userId: string, values: ChatPrefs): void {
  unsentPrefs.save(userId, { ...unsentPrefs.load(userId), ...values });
}

export function takeUnsentPrefs(userId: string): ChatPrefs {
  const values = unsentPrefs.load(userId);
  unsentPrefs.save(userId, {});
  return values;
}
