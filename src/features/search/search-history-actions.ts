/*
 * Applies pinning and deletion to the ticked search hits. Hits name a message by chat and index,
 * so both ways of deleting first resolve them to lines through `linesOfHits`. The remote way only
 * sends requests and ends waiting edits, while the local way removes the lines from the state and
 * saves the outbox if that changed it.
 */
import { requireOnline } from "../../core/guards";
import type { HistoryHitRef } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import type { Store } from "../../core/store";
import { withoutEditOf, withoutLines } from "../../persistence/messages/local-removal";
import { setPinnedChats } from "../navigation/sidebar/chat-prefs";

interface SearchHistoryOptions {
  store: Store;
  send: Send;
  flushSaveOutbox: () => void;
}

/** The lines that the hits name, by conversation key. */
function linesOfHits({ conversations }: AppState, hits: readonly HistoryHitRef[]): Map<string, ChatMessage[]> {
  const byChat = new Map<string, ChatMessage[]>();
  for (const { target, idx } of hits) {
    const key = conversationKey(target);
    // A hit whose chat or index is no longer there is skipped.
    const line = conversations[key]?.[idx];
    if (line) byChat.set(key, [...(byChat.get(key) ?? []), line]);
  }
  return byChat;
}

/** What the search page does to the chats and messages that the user has ticked. */
export function createSearchHistoryActionsFeature({ store, send, flushSaveOutbox }: SearchHistoryOptions) {
  function onSearchPinToggle(targets: ChatTarget[]): void {
    const keys = new Set(targets.map(conversationKey));
    if (keys.size === 0) return;
    const { pinned: before } = store.get();
    const missing = [...keys].filter((key) => !before.includes(key));
    // One unpinned chat is enough to make this a pinning. Chats pinned before keep their places,
    // and the new ones go in front in reverse: a and c before [x] give [c, a, x].
    const pinned = missing.length > 0 ? [...missing.reverse(), ...before] : before.filter((key) => !keys.has(key));
    setPinnedChats({ store, send }, pinned);
  }

  /** The lines stay until the server reports each deletion. */
  function deleteForEveryone(hits: HistoryHitRef[]): void {
    if (!requireOnline(store)) return;
    const lines = [...linesOfHits(store.get(), hits).values()].flat();
    // Lines without a server ID drop out here, as there is nothing the server could delete.
    const ids = lines.flatMap((line) => serverMessageId(line) ?? []);
    // The filter does the sending. Only messages whose request was accepted lose their waiting
    // edit.
    const asked = ids.filter((id) => send({ type: "message_delete", id }));
    store.set((state) => withoutEditOf(state, asked));
  }

  function deleteHere(hits: HistoryHitRef[]): void {
    const { outbox } = store.get();
    // All hits are resolved against the same state before anything is removed, so one removal
    // cannot shift the index of another.
    store.set((state) =>
      [...linesOfHits(state, hits)].reduce((next, [key, lines]) => withoutLines(next, key, lines), state),
    );
    // Compared by identity with the outbox from before the update, so nothing is saved when no
    // queued send was touched.
    if (store.get().outbox !== outbox) flushSaveOutbox();
  }

  function onSearchHistoryDelete(hits: HistoryHitRef[], mode: "local" | "remote"): void {
    if (hits.length === 0) return;
    if (mode === "remote") deleteForEveryone(hits);
    else deleteHere(hits);
  }

  return { onSearchPinToggle, onSearchHistoryDelete };
}
