import { uniqueBy } from "../../core/lists";
import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry, OutboxMap } from "../../core/model/composer";
import { asRecord } from "../../core/readers";
import { hasSameJson } from "../../core/records";
import type { Store } from "../../core/store";
import { isCalledOff } from "../messages/local-removal";
import { saveHistoryCacheForUser } from "../snapshot/snapshot-store";
import { applyOutboxLocal } from "../stores/delivery-state";
import { mergeEdits } from "../stores/merge-edits";
import type { Delivery } from "./delivery";
import { settleLateEntries } from "./match-rows";
import { stageOf, withoutSocket } from "./message-stage";
import {
  findEntry,
  findLine,
  markWaitingLine,
  settle,
  updateWaitingLine,
  withHold,
  withLinesFor,
} from "./outbox-lines";
import { groupByChat, hasRoomFor, listOutbox, normalizeOutboxEntry, type OutboxItem } from "./outbox-records";
import { loadOutboxForUser, loadSpareOutbox, saveOutboxForUser, saveSpareOutbox } from "./outbox-store";

/**
 * Two tabs can write the stored outbox at the same time, and the later write erases what the earlier one has added. For
 * so long after a tab has stored a message, its absence may mean just that, and the message is stored again.
 */
const WRITE_RACE_MS = 3000;
/**
 * The same for a message that has been written to a socket without an answer. Taking it for settled would lose it, so
 * it gets more time. When the device is full, the browser can also take back a write late.
 */
const ATTEMPTED_WRITE_RACE_MS = 15_000;

const byLocalId = (outbox: OutboxMap) => new Map(listOutbox(outbox).map((item) => [item.localId, item]));

/**
 * Shares the outbox between the tabs, which all keep it under the same key. Each tab remembers what it last read or
 * wrote there. Whatever differs from that in the tab is its own change, and whatever differs in the storage is another
 * tab's. So no tab erases a message that another has added, or brings back one that another has settled. See
 * docs/delivery.md.
 */
export function createSharedOutbox(store: Store, delivery: Pick<Delivery, "isUnanswered" | "isAnswered" | "answerTo">) {
  let lastSeen: OutboxMap = {};
  let isRefused = false;
  let wasStored = false;
  /** When this tab stored each of its entries, until another tab's write shows that it has seen the entry. */
  const unconfirmed = new Map<string, number>();

  /** The stored status "sending" may date from a socket that is long closed, so this tab judges by its own record. */
  function withLiveStatus<Entry extends OutboxEntry>(entry: Entry): Entry {
    if (stageOf(entry) === "accepted") return entry;
    return { ...entry, status: delivery.isUnanswered(entry.localId) ? "sending" : "queued" };
  }

  /** The stored outbox of a user who has just signed in. */
  function load(userId: string): OutboxMap {
    lastSeen = loadOutboxForUser(userId) ?? {};
    isRefused = false;
    wasStored = false;
    // A duplicated tab starts with a copy of the original's session storage, spare outbox included. The original may
    // have sent those messages since.
    const spare = listOutbox(loadSpareOutbox(userId)).filter(({ localId }) => !delivery.isAnswered(localId));
    return groupByChat(uniqueBy([...spare, ...listOutbox(lastSeen)], ({ localId }) => localId).map(withLiveStatus));
  }

  /** Whether an entry can be missing only because another tab wrote before it had seen it. */
  function mayBeOverwritten({ localId, attempts }: OutboxItem): boolean {
    const storedAt = unconfirmed.get(localId);
    const raceMs = attempts ? ATTEMPTED_WRITE_RACE_MS : WRITE_RACE_MS;
    return storedAt !== undefined && Date.now() - storedAt < raceMs;
  }

  /** The server's answer can reach this tab sooner than the entry that it settles. */
  function withEarlyAnswer(state: AppState, item: OutboxItem): AppState {
    const answer = delivery.answerTo(item.localId);
    return answer ? settle(state, item, answer) : state;
  }

  function withTheirChanges(state: AppState, stored: OutboxMap): AppState {
    const [seen, mine, theirs] = [byLocalId(lastSeen), byLocalId(state.outbox), byLocalId(stored)];
    // A tab that has not yet heard of an answer can store a settled entry again. Its line has a server id by now.
    const isNew = (item: OutboxItem) =>
      !seen.has(item.localId) && !mine.has(item.localId) && !findLine(state, item)?.id && !isCalledOff(state, item);
    const isRemoved = (item: OutboxItem) =>
      seen.has(item.localId) &&
      !theirs.has(item.localId) &&
      !mayBeOverwritten(item) &&
      !delivery.isUnanswered(item.localId);
    const added = [...theirs.values()].filter(isNew).map(withLiveStatus);
    const removed = [...mine.values()].filter(isRemoved);
    const kept = [...mine.values()]
      .filter((item) => !isRemoved(item))
      .map((item) => mergeEntry(seen.get(item.localId), item, theirs.get(item.localId)));

    // An entry that is gone from the storage was settled or called off in another tab, so its line goes too: history
    // brings a sent message back. But if the outbox is full, newer messages have pushed the entry out. It will never be
    // sent, and its line must say so.
    const withRemoval = (next: AppState, item: OutboxItem) =>
      hasRoomFor(stored, item) ? updateWaitingLine(next, item, () => null) : markWaitingLine(next, item, "error");
    const withLines = withLinesFor(removed.reduce(withRemoval, state), groupByChat(added));
    const merged = applyOutboxLocal(withLines, groupByChat([...kept, ...added]));
    const settled = settleLateEntries(added.reduce(withEarlyAnswer, merged), added);
    const rescheduled = kept.filter((item) => !hasSameHold(item, findEntry(state, item)));
    return rescheduled.reduce((next, item) => withHold(next, item, item), settled);
  }

  /** The entries of this tab that the stored outbox lacks. */
  function listUnstored(): OutboxItem[] {
    const seen = byLocalId(lastSeen);
    return listOutbox(store.get().outbox).filter(({ localId }) => !seen.has(localId));
  }

  /** The entries of this tab that the stored outbox lacks, or holds without their latest attempt. */
  function listUnsaved(): OutboxItem[] {
    const seen = byLocalId(lastSeen);
    return listOutbox(store.get().outbox).filter(({ localId, attempts = 0 }) => {
      const stored = seen.get(localId);
      return !stored || attempts > (stored.attempts ?? 0);
    });
  }

  function write(userId: string): void {
    const state = store.get();
    const added = listUnstored();
    // An entry has no room for what its message answers or forwards; only the line in the snapshot holds that. The
    // snapshot is written first, so that another tab never finds the entry without the line.
    if (added.some((item) => hasRefs(state, item))) saveHistoryCacheForUser(userId, state);
    const held = byLocalId(state.outbox);
    isRefused = !saveOutboxForUser(userId, state.outbox);
    if (isRefused) {
      // There is no room for the new entries. What has become of the others is stored all the same, or the next page
      // would send a settled one again, or a postponed one too soon.
      for (const { localId } of added) held.delete(localId);
      const rest = groupByChat([...held.values()]);
      if (saveOutboxForUser(userId, rest)) lastSeen = rest;
      return;
    }
    lastSeen = state.outbox;
    for (const localId of unconfirmed.keys()) if (!held.has(localId)) unconfirmed.delete(localId);
    for (const { localId } of added) unconfirmed.set(localId, Date.now());
  }

  /** Takes in what the other tabs have stored since. A missing or damaged value says nothing about them. */
  function adopt(userId: string): void {
    const stored = loadOutboxForUser(userId);
    if (!stored || hasSameJson(stored, lastSeen)) return;
    const merged = withTheirChanges(store.get(), stored);
    lastSeen = stored;
    for (const { localId } of listOutbox(stored)) unconfirmed.delete(localId);
    store.set(() => merged);
    if (listUnstored().some(mayBeOverwritten)) write(userId);
  }

  function save(userId: string): void {
    adopt(userId);
    // A needless write could undo one of another tab.
    if (!hasSameJson(store.get().outbox, loadOutboxForUser(userId))) write(userId);
    saveSpareOutbox(userId, groupByChat(listUnsaved()));
    wasStored = loadOutboxForUser(userId) !== null;
  }

  /** The app stores the outbox even when it is empty, so only the user can have removed it. */
  const isDeleted = (userId: string): boolean => wasStored && !loadOutboxForUser(userId);

  /**
   * The outbox as the service worker is to keep it. Messages on the socket are left out of the worker's copy, unless
   * the device has refused to store the outbox. Then that copy alone would outlive the tab, so they count as waiting.
   */
  function forWorker(): OutboxMap {
    const { outbox } = store.get();
    return isRefused ? groupByChat(listOutbox(outbox).map(withoutSocket)) : outbox;
  }

  return { load, adopt, save, isDeleted, forWorker, unshared: () => groupByChat(isRefused ? listUnstored() : []) };
}

export type SharedOutbox = ReturnType<typeof createSharedOutbox>;

function hasRefs(state: AppState, item: OutboxItem): boolean {
  const line = findLine(state, item);
  return Boolean(line?.reply || line?.forward);
}

function hasSameHold(a: OutboxEntry, b: OutboxEntry | undefined): boolean {
  return a.scheduleAt === b?.scheduleAt && a.whenOnline === b?.whenOnline;
}

function mergeEntry(seen: OutboxItem | undefined, mine: OutboxItem, theirs: OutboxItem | undefined): OutboxItem {
  if (!seen || !theirs) return mine;
  const { chatKey, status } = mine;
  const fields = asRecord(mergeEdits(seen, mine, theirs));
  // The higher number of attempts counts. A message that seems never to have been tried is sent without a look at the
  // history, and would arrive twice.
  const attempts = Math.max(mine.attempts ?? 0, theirs.attempts ?? 0);
  const lastAttemptAt = Math.max(mine.lastAttemptAt ?? 0, theirs.lastAttemptAt ?? 0);
  return { ...(normalizeOutboxEntry({ ...fields, status, attempts, lastAttemptAt }, chatKey) ?? mine), chatKey };
}
