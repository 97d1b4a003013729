import { createSpacing } from "../../core/async/spacing";
import { chatAddressForKey, dmKey, roomKey } from "../../core/model/chat-target";
import type { LastReadMark } from "../../core/model/chat-view";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isSignedInAndConnected } from "../../core/model/state/account/online";
import { asPositiveInteger } from "../../core/readers";
import { withEntry } from "../../core/records";
import type { Store } from "../../core/store";
import { raisedMark, saveLastReadForUser } from "../stores/last-read";

const RECEIPT_GAP_MS = 300;
const MARK_GAP_MS = 1200;

interface ReadReceiptsOptions {
  store: Store;
  send: Send;
}

const isFromServer = (line: ChatMessage) => line.kind !== "sys" && serverMessageId(line) !== null;

/** Remembers how far each conversation has been read, and tells the server. */
export function createReadReceiptsFeature({ store, send }: ReadReceiptsOptions) {
  const lastReadSentAt = createSpacing(RECEIPT_GAP_MS);
  const lastReadSavedAt = createSpacing(MARK_GAP_MS);

  /** The chat's next mark; null when it would not rise, or rose a moment ago. */
  function nextMark(key: string, id: number | null, ts = 0): LastReadMark | null {
    const { selfId, lastRead } = store.get();
    const mark = raisedMark(lastRead[key], id ?? 0, ts);
    return selfId && mark && lastReadSavedAt.pass(key) ? mark : null;
  }

  function saveMarks(): void {
    const { selfId, lastRead } = store.get();
    if (selfId) saveLastReadForUser(selfId, lastRead);
  }

  /** Without `upToId`, the whole chat counts as read. */
  function maybeSendMessageRead(peer: string, upToId?: number | null): void {
    const { friends, conversations, lastRead } = store.get();
    const key = dmKey(peer);
    const readId = asPositiveInteger(upToId);
    const hasUnread = friends.some(({ id, unread }) => id === peer && unread > 0);
    if (!peer || !isSignedInAndConnected(store.get()) || !(hasUnread || readId) || !lastReadSentAt.pass(key)) return;
    send({ type: "message_read", peer, ...(readId && { up_to_id: readId }) });

    const lines = conversations[key] ?? [];
    const newestIncomingId = lines.findLast((line) => line.kind === "in" && isFromServer(line))?.id;
    const clearsCounter = hasUnread && (!readId || readId >= (newestIncomingId ?? Number.POSITIVE_INFINITY));
    const readLine = lines.findLast((line) => isFromServer(line) && (!readId || line.id === readId));
    const mark = nextMark(key, readId ?? readLine?.id ?? null, readLine?.ts);
    if (!clearsCounter && !mark) return;

    store.set({
      ...(clearsCounter && { friends: friends.map((it) => (it.id === peer ? { ...it, unread: 0 } : it)) }),
      ...(mark && { lastRead: withEntry(lastRead, key, mark) }),
    });
    if (mark) saveMarks();
  }

  function maybeSendRoomRead(room: string, upToId: number): void {
    if (!room || !(upToId > 0) || !isSignedInAndConnected(store.get())) return;
    if (lastReadSentAt.pass(roomKey(room))) send({ type: "message_read", room, up_to_id: upToId });
  }

  function recordRoomLastReadEntry(key: string, line: ChatMessage | undefined): void {
    const room = chatAddressForKey(key)?.room;
    const mark = room && line && nextMark(key, serverMessageId(line), line.ts);
    if (!mark) return;
    store.set((state) => ({ ...state, lastRead: withEntry(state.lastRead, key, mark) }));
    saveMarks();
    if (mark.id) maybeSendRoomRead(room, mark.id);
  }

  function maybeRecordLastRead(key: string): void {
    recordRoomLastReadEntry(key, store.get().conversations[key]?.at(-1));
  }

  function onLogout(): void {
    lastReadSentAt.clear();
    lastReadSavedAt.clear();
  }

  return { maybeSendMessageRead, maybeSendRoomRead, recordRoomLastReadEntry, maybeRecordLastRead, onLogout };
}

export type ReadReceiptsFeature = ReturnType<typeof createReadReceiptsFeature>;
