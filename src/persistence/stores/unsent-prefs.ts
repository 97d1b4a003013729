import type { ChatPrefs } from "../../core/model/frames/contact-frames";
import type { Send } from "../../core/model/frames/gateway-message";
import { asRecord } from "../../core/readers";
import { normalizeChatFolders } from "./chat-folders";
import { normalizeArchivedList, normalizePins } from "./chat-lists";
import { createFieldStore } from "./user-store";

/** A dead connection is noticed by then. */
const DOUBTFUL_MS = 60_000;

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

/** When the present connection was last given each part, by its name in the frame. */
const sentAt = new Map<string, number>();

export function sendPrefs(send: Send, values: ChatPrefs): void {
  send({ type: "prefs_set", values });
  for (const part of Object.keys(values)) sentAt.set(part, Date.now());
}

/**
 * Called when the connection ends. Answers the parts that were sent shortly before. The server does not answer them, so
 * they may have been lost.
 */
export function takeDoubtfulParts(): string[] {
  const doubtful = [...sentAt].filter(([, at]) => Date.now() - at < DOUBTFUL_MS).map(([part]) => part);
  sentAt.clear();
  return doubtful;
}
