import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import { asPositiveInteger, asText } from "../../core/readers";
import { withEntry } from "../../core/records";
import { readChatMap } from "./stored-keys";
import { createFieldStore } from "./user-store";

const MAX_PINS_PER_CHAT = 50;
const MAX_CHATS_WITH_PINS = 200;
const MAX_HIDDEN_BARS = 400;
const MAX_SIGNATURE_LENGTH = 900;

type PinnedMessages = ByChat<number[]>;

/** A lone value counts as a list of one. */
function readPinnedIds(value: unknown): number[] {
  const ids = [value]
    .flat()
    .map(asPositiveInteger)
    .filter((id) => id !== null);
  return [...new Set(ids)].slice(0, MAX_PINS_PER_CHAT);
}

export function normalizePinnedMessages(value: unknown): PinnedMessages {
  const readEntry = (entry: unknown) => {
    const ids = readPinnedIds(entry);
    return ids.length > 0 ? ids : null;
  };
  return readChatMap(value, readEntry, MAX_CHATS_WITH_PINS);
}

export function isMessagePinned(pinned: PinnedMessages, key: string, id: number): boolean {
  return pinned[key]?.includes(id) ?? false;
}

/** Unpins a pinned message, or puts it first; at the limit the oldest pin goes. */
export function togglePinnedMessage(pinned: PinnedMessages, key: string, id: number): PinnedMessages {
  if (!key || asPositiveInteger(id) === null) return pinned;
  const ids = pinned[key] ?? [];
  const toggled = ids.includes(id) ? ids.filter((listed) => listed !== id) : readPinnedIds([id, ...ids]);
  return withEntry(pinned, key, toggled.length > 0 ? toggled : undefined);
}

/** Unpins deleted messages. If the bar showed one of them, it moves to the first pin that is left. */
export function withoutPinnedIds(state: AppState, key: string, ids: ReadonlySet<number>): AppState {
  const before = state.pinnedMessages[key] ?? [];
  const kept = before.filter((id) => !ids.has(id));
  if (kept.length === before.length) return state;
  const active = kept.find((id) => id === state.pinnedMessageActive[key]) ?? kept[0];
  return {
    ...state,
    pinnedMessages: withEntry(state.pinnedMessages, key, kept.length > 0 ? kept : undefined),
    pinnedMessageActive: withEntry(state.pinnedMessageActive, key, active),
  };
}

/** In each chat the incoming pins come first. */
export function mergePinnedMessages(base: PinnedMessages, incoming: PinnedMessages): PinnedMessages {
  const merged = normalizePinnedMessages(base);
  for (const [key, ids] of Object.entries(normalizePinnedMessages(incoming))) {
    merged[key] = readPinnedIds([...ids, ...(merged[key] ?? [])]);
  }
  return merged;
}

/** A hidden pinned bar stays hidden for as long as the chat's pins keep this signature. */
export function pinnedIdsSignature(ids: readonly number[]): string {
  return readPinnedIds(ids).join(",");
}

function normalizePinnedBarHidden(value: unknown): ByChat<string> {
  return readChatMap(value, (signature) => asText(signature).slice(0, MAX_SIGNATURE_LENGTH) || null, MAX_HIDDEN_BARS);
}

export const {
  load: loadPinnedMessagesForUser,
  save: savePinnedMessagesForUser,
  share: sharePinnedMessages,
} = createFieldStore({
  keyPrefix: "tolvira_pinned_messages_v2",
  formerKeyPrefix: "tolvira_pinned_messages_v1",
  version: 2,
  field: "pinned",
  normalize: normalizePinnedMessages,
});

export const {
  load: loadPinnedBarHiddenForUser,
  save: savePinnedBarHiddenForUser,
  share: sharePinnedBarHidden,
} = createFieldStore({
  keyPrefix: "tolvira_pinned_bar_hidden_v1",
  formerKeyPrefix: "tolvira_pinned_bar_hidden_v0",
  version: 1,
  field: "hidden",
  normalize: normalizePinnedBarHidden,
});
