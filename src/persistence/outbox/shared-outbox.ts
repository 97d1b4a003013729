import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry, OutboxMap } from "../../core/model/composer";
import { mergeChanges } from "../../core/records";
import type { Store } from "../../core/store";
import { applyOutboxLocal } from "../stores/delivery-state";
import { findEntry, markWaitingLine, settleAccepted, updateWaitingLine, withHold, withLinesFor } from "./outbox-lines";
import { groupByChat, listOutbox, normalizeOutboxEntry, type OutboxItem } from "./outbox-records";
import { loadOutboxRefs, saveOutboxRefs } from "./outbox-refs";
import { loadOutboxForUser, saveOutboxForUser } from "./outbox-store";
import type { SendLedger } from "./send-ledger";

const byLocalId = (outbox: OutboxMap) => new Map(listOutbox(outbox).map((item) => [item.localId, item]));
const sameOutbox = (a: OutboxMap, b: OutboxMap | null) => JSON.stringify(a) === JSON.stringify(b);

/**
 * All tabs keep their outbox under one key. Each remembers the value it last saw there, which tells
 * its own additions, changes and removals from those of the others, so that neither erases the other's.
 */
export function createSharedOutbox(store: Store, sendLedger: SendLedger) {
  let lastSeen: OutboxMap = {};

  /** A stored "sending" may be about a socket that is long gone; only the ledger knows this one. */
  function withLiveStatus<Entry extends OutboxEntry>(entry: Entry): Entry {
    if (entry.status === "sent") return entry;
    return { ...entry, status: sendLedger.isUnanswered(entry.localId) ? "sending" : "queued" };
  }

  /** The stored outbox of a user who has just signed in. */
  function load(userId: string): OutboxMap {
    lastSeen = loadOutboxForUser(userId) ?? {};
    return groupByChat(listOutbox(lastSeen).map(withLiveStatus));
  }

  /** Another tab has settled the message, and history will bring the server's copy; or it was never sent. */
  function withRemoval(state: AppState, item: OutboxItem): AppState {
    if (sendLedger.isUnanswered(item.localId)) return state;
    return item.attempts ? updateWaitingLine(state, item, () => null) : markWaitingLine(state, item, "error");
  }

  /** The server's answer can reach this tab sooner than the entry that it settles. */
  function withEarlyAnswer(state: AppState, item: OutboxItem): AppState {
    const answer = sendLedger.answerTo(item.localId);
    return answer ? settleAccepted(state, item, answer) : state;
  }

  function withTheirChanges(state: AppState, userId: string, stored: OutboxMap): AppState {
    const [seen, mine, theirs] = [byLocalId(lastSeen), byLocalId(state.outbox), byLocalId(stored)];
    const isNew = ({ localId }: OutboxItem) => !seen.has(localId) && !mine.has(localId);
    const added = [...theirs.values()].filter(isNew).map(withLiveStatus);
    const removed = [...mine.values()].filter(({ localId }) => seen.has(localId) && !theirs.has(localId));
    const kept = [...mine.values()]
      .filter((item) => !removed.includes(item))
      .map((item) => mergeEntry(seen.get(item.localId), item, theirs.get(item.localId)));

    const withLines = withLinesFor(removed.reduce(withRemoval, state), groupByChat(added), loadOutboxRefs(userId));
    const merged = applyOutboxLocal(withLines, groupByChat([...kept, ...added]));
    const rescheduled = kept.filter((item) => !hasSameHold(item, findEntry(state, item)));
    return rescheduled.reduce((next, item) => withHold(next, item, item), added.reduce(withEarlyAnswer, merged));
  }

  /** Takes in what the other tabs have stored since. A missing or damaged value says nothing about them. */
  function adopt(userId: string): void {
    const stored = loadOutboxForUser(userId);
    if (!stored || sameOutbox(stored, lastSeen)) return;
    const merged = withTheirChanges(store.get(), userId, stored);
    lastSeen = stored;
    store.set(() => merged);
  }

  function save(userId: string): void {
    adopt(userId);
    const state = store.get();
    // One tab's write takes a moment to show in the others, so a needless write could undo it.
    if (sameOutbox(state.outbox, loadOutboxForUser(userId))) return;
    // First, so that a tab which finds the entry finds its references too.
    saveOutboxRefs(userId, state);
    if (saveOutboxForUser(userId, state.outbox)) lastSeen = state.outbox;
  }

  return { load, adopt, save };
}

export type SharedOutbox = ReturnType<typeof createSharedOutbox>;

function hasSameHold(a: OutboxEntry, b: OutboxEntry | undefined): boolean {
  return a.scheduleAt === b?.scheduleAt && a.whenOnline === b?.whenOnline;
}

function mergeEntry(seen: OutboxItem | undefined, mine: OutboxItem, theirs: OutboxItem | undefined): OutboxItem {
  if (!seen || !theirs) return mine;
  const { chatKey, status } = mine;
  const fields = mergeChanges<unknown>({ ...seen }, { ...mine }, { ...theirs });
  return { ...(normalizeOutboxEntry({ ...fields, status }, chatKey) ?? mine), chatKey };
}
