import { createDebouncer } from "../../core/async/debounce";
import type { ReportIncident } from "../../core/diagnostics/report-incident";
import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry, OutboxMap } from "../../core/model/composer";
import type { FrameOf, Send } from "../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../core/model/message";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { whenSocketsEnd } from "../../core/platform/network/late-delivery";
import type { Store } from "../../core/store";
import { MINUTE_MS } from "../../core/units";
import { getHistorySync } from "../history/history-sync";
import type { Savers } from "../local-state/savers";
import { maxMessageId } from "../messages/message-ids";
import { needsOutboxReconcile } from "../stores/delivery-guards";
import type { Delivery } from "./delivery";
import { FOLLOWER_POLL_MS, planOutboxDrain } from "./drain-plan";
import { stageOf } from "./message-stage";
import { findLine, markWritten, refsOf, SENDING_STATUS, withHold } from "./outbox-lines";
import { hasPendingOutbox, listOutbox, type OutboxItem } from "./outbox-records";
import { requestOutboxFromServiceWorker, setServiceWorkerOutboxUser } from "./worker-copy";
import { mergeWorkerOutbox, postWorkerCopy } from "./worker-merge";

/** How often the history is asked for, at most, before an unanswered message goes again rather than never. */
const MAX_LOOKS = 3;

interface OutboxOptions {
  store: Store;
  send: Send;
  delivery: Pick<Delivery, "isUnanswered" | "isAnswered">;
  savers: Pick<Savers, "adoptOutbox" | "scheduleSaveOutbox" | "flushSaveOutbox">;
  /** The part of the outbox that the device refused to store, so that no other tab knows of it. */
  unsharedOutbox: () => OutboxMap;
  /**
   * Fetches the chat's newest history, and before it the page that follows the message `afterId`. True once the
   * answer has been applied, false when none will come.
   */
  catchUp: (chatKey: string, afterId?: number) => Promise<boolean>;
  reportIncident: ReportIncident;
  keepWhileHidden: (isNeeded: boolean) => void;
}

/** The references come from the line: an entry holds none. */
export function sendFrameOf({ to = "", room, text, silent }: OutboxEntry, line?: ChatMessage): FrameOf<"send"> {
  return { type: "send", ...(room ? { room } : { to }), text, ...(silent && { silent }), ...refsOf(line) };
}

/**
 * Whether the chat's history must be fetched before the message is sent. After an unanswered attempt, the history shows
 * whether the message has arrived already. And in a direct chat the server also reports on old messages, when the peer
 * comes online. Only if their ids are known can such a report be told from the answer to this message.
 */
function needsHistory(state: AppState, item: OutboxItem): boolean {
  const { source, reconcilePending } = getHistorySync(state, item.chatKey);
  return stageOf(item) === "in doubt" || Boolean(item.to && (source !== "server" || reconcilePending));
}

/** Sends what waits in the outbox, again if need be. */
export function createOutboxFeature(options: OutboxOptions) {
  const { store, send, delivery, savers, unsharedOutbox, catchUp, reportIncident, keepWhileHidden } = options;
  // Timers stand still while a laptop sleeps. So this one fires each minute, mostly finds nothing due and is set again.
  const timer = createDebouncer(drainOutbox);
  /** The latest look at each chat's history on this connection. */
  const historyChecks = new Map<string, { askedAt: number; done: boolean }>();
  let mergingUserId: string | null = null;

  /** Whether the history may hold a message of this chat that is not known to have arrived. */
  const mayHoldMore = (chatKey: string) => store.get().outbox[chatKey]?.some((entry) => stageOf(entry) !== "waiting");

  /**
   * Lets a message that waits go out although the user has left meanwhile, and not only at their next look at the app. An
   * iPhone stops hidden pages without telling them, and the server would go on taking the user for present.
   */
  function keepConnection(): void {
    const isLooking = [...historyChecks.values()].some(({ done }) => !done);
    keepWhileHidden(isLooking && !isIosDevice());
  }

  /**
   * Fetches the chat's newest history, which shows whether an unanswered attempt has arrived. While it is in doubt, two
   * answers are waited for: the first may belong to a request of the session before, and what a hidden tab's socket held
   * can arrive after it. On a slow network an answer can also take longer than one request waits for it. After a long
   * absence the newest page may begin later than that attempt. Then the page after the last message that was held before
   * is fetched too.
   */
  async function lookAtHistory(chatKey: string, attemptedAt: number): Promise<void> {
    const lastHeldId = maxMessageId(store.get().conversations[chatKey] ?? []);
    let answers = Number(await catchUp(chatKey));
    // If the connection has ended instead, the wait begins after the next sign-in.
    if (store.get().authed && mayHoldMore(chatKey)) {
      keepConnection();
      await whenSocketsEnd(attemptedAt);
    }
    for (let looks = 1; answers < 2 && looks < MAX_LOOKS && mayHoldMore(chatKey); looks++) {
      const isAnswered = await catchUp(chatKey);
      answers += Number(isAnswered);
      // A hidden page must not keep a connection that may be dead.
      if (!isAnswered) keepWhileHidden(false);
    }
    if (answers === 0 || !lastHeldId) return;
    const leavesGap = (getHistorySync(store.get(), chatKey).cursor ?? 0) > lastHeldId;
    if (leavesGap && mayHoldMore(chatKey)) await catchUp(chatKey, lastHeldId);
  }

  function isClearedToSend(item: OutboxItem): boolean {
    if (!needsHistory(store.get(), item)) return true;
    const { chatKey, lastAttemptAt = 0 } = item;
    const latest = historyChecks.get(chatKey);
    if (latest && (latest.askedAt > lastAttemptAt || lastAttemptAt > Date.now())) return latest.done;

    const check = { askedAt: Date.now(), done: false };
    historyChecks.set(chatKey, check);
    void lookAtHistory(chatKey, lastAttemptAt).then(() => {
      check.done = true;
      // A look that the end of the session cut short must not count for the next.
      if (!store.get().authed) historyChecks.delete(chatKey);
      drainOutbox();
      keepConnection();
    });
    return false;
  }

  function writeInOrder(items: readonly OutboxItem[]): OutboxItem[] {
    const written: OutboxItem[] = [];
    const heldChats = new Set<string>();
    for (const item of items) {
      const { chatKey, localId } = item;
      if (heldChats.has(chatKey) || !isClearedToSend(item)) heldChats.add(chatKey);
      else if (send(sendFrameOf(item, findLine(store.get(), item)), { localId, chatKey })) written.push(item);
      else break;
    }
    return written;
  }

  /**
   * The leading tab sends the messages of all tabs, which it finds in the stored outbox. What the device has refused to
   * store is known to this tab alone, so this tab sends it even as a follower.
   */
  function planForThisTab(now: number) {
    const state = store.get();
    const outbox = unsharedOutbox();
    if (state.netLeader || !hasPendingOutbox(outbox)) return planOutboxDrain(state, now);
    // After a sign-in only the leader is told to send, so a follower with messages of its own looks again by a timer.
    return { ...planOutboxDrain({ ...state, outbox, netLeader: true }, now), retryAt: now + FOLLOWER_POLL_MS };
  }

  function drainOutbox(): void {
    savers.adoptOutbox();
    const now = Date.now();
    const { drainable, nextScheduleAt, retryAt } = planForThisTab(now);
    const wakeTimes = [nextScheduleAt, retryAt].filter((time) => time !== null);
    if (wakeTimes.length > 0) timer.schedule(Math.min(...wakeTimes, now + MINUTE_MS) - now);
    else timer.cancel();

    const written = writeInOrder(drainable);
    if (written.length === 0) return;
    store.set((state) => ({
      ...written.reduce((next, item) => markWritten(next, item, now), state),
      status: SENDING_STATUS,
    }));
    // The attempt is stored at once. If the page died before that, the next one would take the message for untried,
    // send it without a look at the history, and double it.
    savers.flushSaveOutbox();
  }

  /** Sends scheduled and when-online messages without waiting any longer. */
  function sendNow(chatKey: string, localIds: readonly string[]): void {
    store.set((state) => localIds.reduce((next, localId) => withHold(next, { chatKey, localId }, {}), state));
    savers.flushSaveOutbox();
    drainOutbox();
  }

  function onDisconnect(): void {
    historyChecks.clear();
    if (hasPendingOutbox(store.get().outbox)) timer.scheduleOnce(FOLLOWER_POLL_MS);
  }

  function onLogout(): void {
    historyChecks.clear();
    mergingUserId = null;
    setServiceWorkerOutboxUser(null);
  }

  async function mergeWorkerCopy(userId: string): Promise<void> {
    // Messages go on being sent while the worker is asked for its copy. Those that leave the outbox meanwhile are still
    // in that copy, and must not be taken for lost ones.
    const heldIds = new Set(listOutbox(store.get().outbox).map(({ localId }) => localId));
    const copy = await requestOutboxFromServiceWorker(userId);
    if (store.get().selfId !== userId) return;
    if (copy) {
      savers.adoptOutbox();
      const wasKnown = (id: string) => heldIds.has(id) || delivery.isUnanswered(id) || delivery.isAnswered(id);
      store.set((state) => mergeWorkerOutbox(state, copy, wasKnown));
      savers.scheduleSaveOutbox();
    }
    setServiceWorkerOutboxUser(userId);
    void postWorkerCopy(userId, store.get(), reportIncident);
  }

  async function syncFromServiceWorker(userId: string): Promise<void> {
    if (mergingUserId === userId) return;
    if (needsOutboxReconcile(store.get(), userId)) {
      mergingUserId = userId;
      await mergeWorkerCopy(userId);
      if (mergingUserId === userId) mergingUserId = null;
    }
    drainOutbox();
  }

  return {
    drainOutbox,
    sendNow,
    syncFromServiceWorker,
    onDisconnect,
    onLogout,
  };
}

export type OutboxFeature = ReturnType<typeof createOutboxFeature>;
