import { requireOnline } from "../../core/guards";
import type { HistoryHitRef } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { withEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { savePinsForUser } from "../../persistence/stores/chat-lists";
import { savePinnedMessagesForUser, withoutPinnedIds } from "../../persistence/stores/pinned-messages";

/** The lines that the hits name, by conversation key. */
function linesOfHits({ conversations }: AppState, hits: readonly HistoryHitRef[]): Map<string, Set<ChatMessage>> {
  const byChat = new Map<string, Set<ChatMessage>>();
  for (const { target, idx } of hits) {
    const key = conversationKey(target);
    const line = conversations[key]?.[idx];
    if (line) byChat.set(key, (byChat.get(key) ?? new Set<ChatMessage>()).add(line));
  }
  return byChat;
}

function serverIdsOf(lines: Set<ChatMessage>): number[] {
  return [...lines].map(serverMessageId).filter((id) => id !== null);
}

function withoutLines(state: AppState, [key, lines]: [string, Set<ChatMessage>]): AppState {
  const kept = state.conversations[key]?.filter((line) => !lines.has(line));
  const conversations = withEntry(state.conversations, key, kept);
  return withoutPinnedIds({ ...state, conversations }, key, new Set(serverIdsOf(lines)));
}

/** What the search page does to the chats and messages that the user has ticked. */
export function createSearchHistoryActionsFeature({ store, send }: { store: Store; send: Send }) {
  function onSearchPinToggle(targets: ChatTarget[]): void {
    const keys = new Set(targets.map(conversationKey));
    if (keys.size === 0) return;
    const { pinned: before, selfId } = store.get();
    const missing = [...keys].filter((key) => !before.includes(key));
    const pinned = missing.length > 0 ? [...missing.reverse(), ...before] : before.filter((key) => !keys.has(key));
    store.set({ pinned });
    if (selfId) savePinsForUser(selfId, pinned);
  }

  /** The lines stay until the server reports each deletion. */
  function deleteForEveryone(hits: HistoryHitRef[]): void {
    if (!requireOnline(store)) return;
    const ids = [...linesOfHits(store.get(), hits).values()].flatMap(serverIdsOf);
    for (const id of ids) send({ type: "message_delete", id });
  }

  function deleteHere(hits: HistoryHitRef[]): void {
    store.set((state) => [...linesOfHits(state, hits)].reduce(withoutLines, state));
    const { selfId, pinnedMessages } = store.get();
    if (selfId) savePinnedMessagesForUser(selfId, pinnedMessages);
  }

  function onSearchHistoryDelete(hits: HistoryHitRef[], mode: "local" | "remote"): void {
    if (hits.length === 0) return;
    if (mode === "remote") deleteForEveryone(hits);
    else deleteHere(hits);
  }

  return { onSearchPinToggle, onSearchHistoryDelete };
}
