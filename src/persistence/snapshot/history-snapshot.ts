import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import type { ChatMessage } from "../../core/model/message";
import { minMessageId } from "../messages/message-ids";
import { newestLines } from "../messages/newest-lines";
import { normalizeStoredMessageList } from "../messages/stored-message";

export const SNAPSHOT_VERSION = 2;

export interface SnapshotLimits {
  maxConversations: number;
  maxMessages: number;
}

export type SnapshotSource = Pick<AppState, "conversations" | "historyCursor" | "historyHasMore" | "historyLoaded">;

interface HistoryCacheSnapshot {
  v: typeof SNAPSHOT_VERSION;
  updated: number;
  conversations: ByChat<ChatMessage[]>;
  cursors: ByChat<number>;
  hasMore: ByChat<boolean>;
  /** The conversations that count as loaded, in rank order; some may have no stored lines. */
  loaded: string[];
}

// Between two snapshots nearly all lists stay the same objects. Their cleaned form and its text are therefore
// remembered for as long as the list lives. A smaller snapshot of the same lists needs no new cleaning either.
const cleanedLists = new WeakMap<ChatMessage[], ChatMessage[]>();
const listTexts = new WeakMap<ChatMessage[], string>();

/** The own lines of which neither the server nor the outbox has all: failed ones, files, answers and forwards. */
const isIrreplaceable = ({ attachment, status, reply, forward }: ChatMessage) =>
  Boolean(attachment || reply || forward || status === "error");

/**
 * A text that waits in the outbox is restored from there. The snapshot leaves it out: once the text has been sent, an
 * older snapshot would bring it back as a failed line beside the one that the server has.
 */
const isForSnapshot = (line: ChatMessage) => line.kind !== "out" || Boolean(line.id) || isIrreplaceable(line);

function cleanedLines(list: ChatMessage[]): ChatMessage[] {
  const lines = cleanedLists.get(list) ?? normalizeStoredMessageList(list.filter(isForSnapshot));
  cleanedLists.set(list, lines);
  return lines;
}

const irreplaceableLines = new WeakMap<ChatMessage[], ChatMessage[]>();

export function listIrreplaceableLines({ conversations }: Pick<AppState, "conversations">): ChatMessage[] {
  return Object.values(conversations).flatMap((list) => {
    const known = irreplaceableLines.get(list);
    if (known) return known;
    const lines = newestLines(list, 0).filter(isIrreplaceable);
    irreplaceableLines.set(list, lines);
    return lines;
  });
}

function listText(lines: ChatMessage[]): string {
  const text = listTexts.get(lines) ?? JSON.stringify(lines);
  listTexts.set(lines, text);
  return text;
}

/**
 * Chats are ranked by the server id of their last message. An unsent one has no id and counts by its time in seconds, a
 * far greater number. So chats with unsent messages come first, and are the last to be left out of the snapshot.
 */
function rankOf(lines: ChatMessage[]): number {
  const last = lines.at(-1);
  return last?.id ?? last?.ts ?? 0;
}

/** The newest lines of the most recent conversations; null when there is nothing to keep. */
export function buildHistoryCacheSnapshot(
  history: SnapshotSource,
  { maxConversations, maxMessages }: SnapshotLimits,
): HistoryCacheSnapshot | null {
  const ranked = Object.entries(history.conversations)
    .map(([key, list]) => [key, newestLines(cleanedLines(list), maxMessages)] as const)
    .filter(([, lines]) => lines.length > 0)
    .sort(([, a], [, b]) => rankOf(b) - rankOf(a));
  const conversations = Object.fromEntries(ranked.slice(0, maxConversations));
  const loadedKeys = Object.keys(history.historyLoaded).filter((key) => history.historyLoaded[key]);
  const loaded = [...new Set([...Object.keys(conversations), ...loadedKeys])].slice(0, maxConversations);
  if (loaded.length === 0) return null;

  const cursors: ByChat<number> = {};
  const hasMore: ByChat<boolean> = {};
  for (const key of loaded) {
    const lines = conversations[key];
    const cursor = lines ? minMessageId(lines) : history.historyCursor[key];
    const more = (lines?.length ?? 0) >= maxMessages || history.historyHasMore[key];
    if (cursor) cursors[key] = cursor;
    if (more !== undefined) hasMore[key] = more;
  }
  return { v: SNAPSHOT_VERSION, updated: Date.now(), conversations, cursors, hasMore, loaded };
}

/** The snapshot's JSON text, joined from the remembered texts of its lists. */
export function serializeSnapshot({ conversations, ...rest }: HistoryCacheSnapshot): string {
  const lists = Object.entries(conversations).map(([key, lines]) => `${JSON.stringify(key)}:${listText(lines)}`);
  return `${JSON.stringify(rest).slice(0, -1)},"conversations":{${lists.join(",")}}}`;
}
