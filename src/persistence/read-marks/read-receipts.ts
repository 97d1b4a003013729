import { createKeyedTimers } from "../../core/async/keyed-timers";
import { chatAddressForKey, dmKey } from "../../core/model/chat-target";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isPageHidden } from "../../core/platform/tab-probes";
import { asPositiveInteger } from "../../core/readers";
import { withEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { raisedMark, saveLastReadForUser } from "../stores/last-read";

const DIRECT_RECEIPT_GAP_MS = 300;
const ROOM_RECEIPT_GAP_MS = 1200;
/**
 * Receipts written this shortly before a connection was lost may not have arrived, and are sent again. A dead
 * connection is noticed within this time.
 */
const DOUBTFUL_MS = 60_000;

interface ReadReceiptsOptions {
  store: Store;
  send: Send;
}

const isFromServer = (line: ChatMessage) => line.kind !== "sys" && serverMessageId(line) !== null;

/**
 * Remembers how far the user has read each conversation, and decides when the server hears of it. A mark rises at once.
 * Its receipt may have to wait until the chat's last one is old enough, or until the connection is back. It then names
 * the mark, which is the newest message that was seen, whatever chat is open by that time.
 */
export function createReadReceiptsFeature({ store, send }: ReadReceiptsOptions) {
  const directGaps = createKeyedTimers(DIRECT_RECEIPT_GAP_MS);
  const roomGaps = createKeyedTimers(ROOM_RECEIPT_GAP_MS);
  /** The chats that were read further than the server knows. */
  const waiting = new Set<string>();
  /** When each chat's last receipt was written to the present connection. */
  const sentAt = new Map<string, number>();

  const gapsOf = (key: string) => (key.startsWith("room:") ? roomGaps : directGaps);

  function sendReceipt(key: string): void {
    const address = chatAddressForKey(key);
    const upToId = store.get().lastRead[key]?.id;
    if (!address || !upToId || !store.get().authed) return;
    waiting.delete(key);
    startGap(key);
    send({ type: "message_read", ...address, up_to_id: upToId });
  }

  function startGap(key: string): void {
    sentAt.set(key, Date.now());
    gapsOf(key).start(key, () => waiting.has(key) && sendReceipt(key));
  }

  function report(key: string): void {
    waiting.add(key);
    if (!gapsOf(key).has(key)) sendReceipt(key);
  }

  function saveMarks(): void {
    const { selfId, lastRead } = store.get();
    if (selfId) saveLastReadForUser(selfId, lastRead);
  }

  /** Without `upToId`, the whole chat counts as read, with what has not been loaded. */
  function maybeSendMessageRead(peer: string, upToId?: number | null): void {
    const state = store.get();
    const { friends, conversations, lastRead } = state;
    const key = dmKey(peer);
    const readId = asPositiveInteger(upToId);
    const hasUnread = friends.some(({ id, unread }) => id === peer && unread > 0);
    if (!peer || isPageHidden() || !(hasUnread || readId)) return;

    const lines = conversations[key] ?? [];
    const newestIncomingId = lines.findLast((line) => line.kind === "in" && isFromServer(line))?.id;
    const clearsCounter = hasUnread && (!readId || readId >= (newestIncomingId ?? Number.POSITIVE_INFINITY));
    const readLine = lines.findLast((line) => isFromServer(line) && (!readId || line.id === readId));
    const mark = raisedMark(lastRead[key], readId ?? readLine?.id ?? 0, readLine?.ts);
    if (!clearsCounter && !mark) return;

    store.set({
      ...(clearsCounter && { friends: friends.map((it) => (it.id === peer ? { ...it, unread: 0 } : it)) }),
      ...(mark && { lastRead: withEntry(lastRead, key, mark) }),
    });
    if (mark) saveMarks();
    if (readId || gapsOf(key).has(key) || !state.authed) {
      report(key);
    } else {
      startGap(key);
      send({ type: "message_read", peer });
    }
  }

  function recordRoomLastReadEntry(key: string, line: ChatMessage): void {
    const mark = raisedMark(store.get().lastRead[key], serverMessageId(line) ?? 0, line.ts);
    if (!mark || isPageHidden()) return;
    store.set((state) => ({ ...state, lastRead: withEntry(state.lastRead, key, mark) }));
    saveMarks();
    report(key);
  }

  function sendWaitingReceipts(): void {
    for (const key of waiting) sendReceipt(key);
  }

  /** Receipts get no answer, so the latest ones may have been lost, and are repeated. */
  function onDisconnect(): void {
    for (const [key, at] of sentAt) if (Date.now() - at < DOUBTFUL_MS) waiting.add(key);
    sentAt.clear();
  }

  function onLogout(): void {
    waiting.clear();
    sentAt.clear();
    directGaps.stopAll();
    roomGaps.stopAll();
  }

  return { maybeSendMessageRead, recordRoomLastReadEntry, sendWaitingReceipts, onDisconnect, onLogout };
}

export type ReadReceiptsFeature = ReturnType<typeof createReadReceiptsFeature>;
