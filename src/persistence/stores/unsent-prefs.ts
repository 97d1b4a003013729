import type { ChatPrefs } from "../../core/model/frames/contact-frames";
import type { Send } from "../../core/model/frames/gateway-message";
import { asRecord } from "../../core/readers";
import { normalizeChatFolders } from "./chat-folders";
import { normalizeArchivedList, normalizePins } from "./chat-lists";
import { mergeEdits } from "./merge-edits";
import { createUserStore } from "./user-store";

/** Whoever hears the server so long after a change had a live connection, which has carried it. */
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

/** The server's copy of each user's arrangement, as far as this page knows it. */
const onServer = new Map<string, ChatPrefs>();
const NOTHING_ARRANGED = readChatPrefs({ chat_pins: [], chat_archived: [], chat_folders: {} });

/** The server leaves out what it has never been given. */
export function noteServerPrefs(userId: string, frame: unknown): void {
  onServer.set(userId, { ...NOTHING_ARRANGED, ...onServer.get(userId), ...readChatPrefs(frame) });
}

export function keepUnsentPrefs(userId: string, values: ChatPrefs): void {
  const { prefs, before } = unsentPrefs.load(userId);
  const [earlier, latest] = [asRecord(prefs), asRecord(values)];
  // The earlier change may have reached the server after all. What this one takes back of it must go there too.
  const known = Object.entries({ ...onServer.get(userId), ...before }).map(([part, base]) => [
    part,
    part in earlier && part in latest ? mergeEdits(latest[part], earlier[part], base) : base,
  ]);
  unsentPrefs.save(userId, { prefs: { ...prefs, ...values }, before: readChatPrefs(Object.fromEntries(known)) });
}

/** What is unsent, joined with what another device may have arranged on the server meanwhile. */
export function takeUnsentPrefs(userId: string): ChatPrefs {
  const { prefs, before } = unsentPrefs.load(userId);
  unsentPrefs.save(userId, { prefs: {}, before: {} });
  const [known, theirs] = [asRecord(before), asRecord(onServer.get(userId))];
  const joined = Object.entries(prefs).map(([part, mine]) => [
    part,
    part in known && part in theirs ? mergeEdits(known[part], mine, theirs[part]) : mine,
  ]);
  return readChatPrefs(Object.fromEntries(joined));
}

/** What the present connection was last given of each part, by the part's name in the frame. */
const lastSent = new Map<string, { userId: string; value: unknown; at: number }>();

export function sendPrefs(send: Send, userId: string, values: ChatPrefs): void {
  send({ type: "prefs_set", values });
  for (const [part, value] of Object.entries(values)) lastSent.set(part, { userId, value, at: Date.now() });
}

/**
 * Called when the connection ends, which can be long after it has died: `aliveAt` is when it last worked for certain.
 * Answers the parts that were sent shortly before that, or later. The server does not answer them, so they may have been
 * lost too. It has got all others.
 */
export function takeDoubtfulParts(userId: string, aliveAt: number): string[] {
  const sent = [...lastSent].filter(([, last]) => last.userId === userId);
  lastSent.clear();
  const doubtful = sent.filter(([, { at }]) => aliveAt - at < DOUBTFUL_MS);
  const arrived = sent.filter((entry) => !doubtful.includes(entry)).map(([part, { value }]) => [part, value]);
  onServer.set(userId, { ...onServer.get(userId), ...readChatPrefs(Object.fromEntries(arrived)) });
  return doubtful.map(([part]) => part);
}
