import type { ChatPrefs } from "../../core/model/frames/contact-frames";
import type { Send } from "../../core/model/frames/gateway-message";
import { asRecord } from "../../core/readers";
import { normalizeChatFolders } from "./chat-folders";
import { normalizeArchivedList, normalizePins } from "./chat-lists";
import { mergeEdits } from "./merge-edits";
import { createUserStore } from "./user-store";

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

interface UnsentPrefs {
  prefs: ChatPrefs;
  /** What the server had before. Whatever differs from it in `prefs` is what the user has changed here. */
  before: ChatPrefs;
}

/** What each user has arranged while the server could not hear of it. */
const unsentPrefs = createUserStore<UnsentPrefs>({
  keyPrefix: "tolvira_unsent_prefs_v1",
  version: 1,
  read: ({ prefs, before }) => ({ prefs: readChatPrefs(prefs), before: readChatPrefs(before) }),
  write: ({ prefs, before }) => (Object.keys(prefs).length > 0 ? { prefs, before } : null),
});

/** The server's copy, as it was last told. */
let onServer: ChatPrefs = {};

export function noteServerPrefs(frame: unknown): void {
  onServer = readChatPrefs(frame);
}

export function keepUnsentPrefs(userId: string, values: ChatPrefs): void {
  const { prefs, before } = unsentPrefs.load(userId);
  unsentPrefs.save(userId, { prefs: { ...prefs, ...values }, before: { ...onServer, ...before } });
}

/** What is unsent, joined with what another device may have arranged on the server meanwhile. */
export function takeUnsentPrefs(userId: string): ChatPrefs {
  const { prefs, before } = unsentPrefs.load(userId);
  unsentPrefs.save(userId, { prefs: {}, before: {} });
  const [known, theirs] = [asRecord(before), asRecord(onServer)];
  const joined = Object.entries(prefs).map(([part, mine]) => [
    part,
    part in known && part in theirs ? mergeEdits(known[part], mine, theirs[part]) : mine,
  ]);
  return readChatPrefs(Object.fromEntries(joined));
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
