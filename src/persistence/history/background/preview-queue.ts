import { createDebouncer } from "../../../core/async/debounce";
import type { AppState } from "../../../core/model/app-state";
import { dmKey, roomKey } from "../../../core/model/chat-target";
import { maxMessageId } from "../../messages/message-ids";
import type { EngineCore } from "../engine/engine-core";
import type { HistoryResult } from "../history-result";
import { getHistorySync } from "../history-sync";
import { isConfirmed } from "../merge-page";

const DRAIN_DELAY_MS = 120;
const CHATS_PER_DRAIN = 20;
/** After an error, which may say that the server has had too many requests. */
const ERROR_PAUSE_MS = 30_000;
const SLOW_DRAIN_DELAY_MS = 500;
/** Somebody who clears a chat message by message deletes dozens in a row. */
const DELETIONS_PAUSE_MS = 1000;
const MAX_ATTEMPTS = 3;
const RECENT_CHATS = 30;
/** One more than a badge can show. */
const MAX_UNREAD_ROWS = 100;

function recentDirectChats({ friends, conversations }: AppState): string[] {
  const lastTs = (key: string) => conversations[key]?.at(-1)?.ts ?? 0;
  const keys = friends.map(({ id }) => dmKey(id)).filter(lastTs);
  return keys.sort((a, b) => lastTs(b) - lastTs(a)).slice(0, RECENT_CHATS);
}

/**
 * Asks for what the sidebar shows of closed chats: the newest message, and in a room also the unread ones. The server
 * does not say which chats have changed while nobody listened, so after each sign-in the likeliest are asked again.
 */
export function createPreviewQueue(core: EngineCore) {
  const { store, limits, marks, missed, budgets, areRoomsListed, sendRequest } = core;
  /** The waiting chats, and whether each is asked again although it has a message to show. */
  let queue = new Map<string, boolean>();
  const attemptsSinceSignIn = new Map<string, number>();
  /** What was last asked of each chat that has not been answered. */
  const unanswered = new Map<string, "newest" | "unread">();
  /** In these rooms, every message from the read mark up to this id has come. */
  const countedUpTo = new Map<string, number>();
  const timer = createDebouncer(drain, DRAIN_DELAY_MS);
  const deletionsPause = createDebouncer(timer.scheduleOnce, DELETIONS_PAUSE_MS);
  let isPlanned = false;
  let isSlow = false;

  function isBlank(key: string): boolean {
    const { historyLoaded, conversations } = store.get();
    return !historyLoaded[key] && !conversations[key]?.length;
  }

  function plan(state: AppState): void {
    const rooms = areRoomsListed() ? [...state.groups, ...state.boards].map(({ id }) => roomKey(id)) : [];
    const unread = state.friends.filter((friend) => friend.unread > 0).map(({ id }) => dmKey(id));
    const likeliest = state.netLeader ? [...rooms, ...unread, ...recentDirectChats(state)] : [];
    const others = [...state.friends.map(({ id }) => dmKey(id)), ...rooms].filter(isBlank);
    const isUnasked = (key: string) => !attemptsSinceSignIn.has(key);
    for (const key of likeliest.filter(isUnasked)) queue.set(key, true);
    for (const key of others.filter(isUnasked)) if (!queue.has(key)) queue.set(key, false);
    isPlanned = true;
  }

  function requestPreview(key: string, isRefresh: boolean): void {
    // The chat's newest page or a delta is on its way, and brings the newest message too.
    if (marks.delta.has(key) || marks.page.has(key)) return;
    if (!isRefresh && !(isBlank(key) && budgets.pass(key, "preview", limits.backgroundBudgetMs))) return;
    attemptsSinceSignIn.set(key, (attemptsSinceSignIn.get(key) ?? 0) + 1);
    unanswered.set(key, "newest");
    sendRequest(key, { before_id: 0, limit: 1, preview: true });
  }

  function drain(): void {
    const state = store.get();
    if (!state.authed) return;
    if (!isPlanned) plan(state);
    for (const [key, isRefresh] of [...queue].slice(0, isSlow ? 1 : CHATS_PER_DRAIN)) {
      queue.delete(key);
      requestPreview(key, isRefresh);
    }
    if (queue.size > 0) timer.schedule(isSlow ? SLOW_DRAIN_DELAY_MS : DRAIN_DELAY_MS);
  }

  /** To be called after a sign-in, and whenever the server has sent a list of chats. */
  function refresh(): void {
    isPlanned = false;
    timer.scheduleOnce();
  }

  /** To be called before the message goes. Of a closed chat, the one before it may never have come. */
  function onDeletion(key: string, id: number): void {
    const state = store.get();
    const isUpToDate = isConfirmed(getHistorySync(state, key)) && !missed.has(key);
    if (isUpToDate || (maxMessageId(state.conversations[key] ?? []) ?? id) > id) return;
    queue.set(key, state.netLeader);
    // An answer that is on its way may hold just this message. It must not pass for the one that is asked for now.
    unanswered.delete(key);
    deletionsPause.schedule();
  }

  /**
   * A room's badge counts the unread messages that are in memory, but a preview brings only the newest one. So the
   * others are asked for as well, from the read mark on. Their answer need not tell that it is theirs.
   */
  function onAnswer({ key, room, preview, beforeId, sinceId, newestId, readUpToId }: HistoryResult): void {
    // Answers to other requests can come first. Of those, only the newest page makes the preview needless.
    if (!preview && beforeId !== 0) return;
    const asked = unanswered.get(key);
    if (unanswered.delete(key)) queue.delete(key);
    if (!room || !preview) return;
    if (sinceId) countedUpTo.set(key, Math.max(sinceId, newestId));
    if (asked !== "newest") return;
    const state = store.get();
    const readId = Math.max(readUpToId ?? 0, state.lastRead[key]?.id ?? 0);
    const heldId = Math.max(countedUpTo.get(key) ?? 0, getHistorySync(state, key).contiguousTo ?? 0);
    const sinceUnread = isBlank(key) ? readId : Math.max(readId, heldId);
    // A room without a read mark has no badge.
    if (!state.netLeader || !readId || newestId <= sinceUnread) return;
    unanswered.set(key, "unread");
    sendRequest(key, { since_id: sinceUnread, limit: MAX_UNREAD_ROWS, preview: true });
  }

  /** An error does not name the request that it refuses. So every chat without an answer is asked again, later. */
  function onError(): void {
    if (unanswered.size === 0) return;
    const refused = [...unanswered.keys()].filter((key) => (attemptsSinceSignIn.get(key) ?? 0) < MAX_ATTEMPTS);
    queue = new Map([...refused.map((key) => [key, true] as const), ...queue]);
    isSlow = true;
    timer.schedule(ERROR_PAUSE_MS);
  }

  function forgetConnection(): void {
    timer.cancel();
    queue.clear();
    attemptsSinceSignIn.clear();
    isSlow = false;
    for (const key of unanswered.keys()) budgets.forget(key, "preview");
    unanswered.clear();
  }

  return { refresh, onDeletion, onAnswer, onError, forgetConnection, forgetUser: (): void => countedUpTo.clear() };
}
