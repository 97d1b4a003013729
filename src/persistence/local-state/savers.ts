import { createDebouncer } from "../../core/async/debounce";
import type { ChatMessage } from "../../core/model/message";
import { sameInputs } from "../../core/same-inputs";
import type { Store } from "../../core/store";
import type { SharedOutbox } from "../outbox/shared-outbox";
import { getServiceWorkerOutboxUser, syncOutboxToServiceWorker } from "../outbox/worker-copy";
import { listIrreplaceableLines } from "../snapshot/history-snapshot";
import { saveHistoryCacheForUser } from "../snapshot/snapshot-store";
import { saveUnsentFiles } from "../snapshot/unsent-files";
import { saveBoardScheduleForUser } from "../stores/board-schedule";
import { shouldMirrorOutbox } from "../stores/delivery-guards";
import type { SharedSlices } from "./shared-slices";
import type { SharedTransfers } from "./shared-transfers";

const SMALL_SLICE_DELAY_MS = 420;
const LARGE_SLICE_DELAY_MS = 650;
/** Writing the snapshot of many busy chats holds the page up, and the server has what a lost page did not write. */
const HISTORY_DELAY_MS = 30_000;

interface SaversOptions {
  store: Store;
  sharedOutbox: SharedOutbox;
  sharedSlices: SharedSlices;
  sharedTransfers: SharedTransfers;
  isLoadedFor: (userId: string) => boolean;
}

type UserTask = (userId: string) => void;

/**
 * Storage is slow and synchronous, so each slice is written a moment after its last change, or at once by its flush.
 */
export function createSavers({ store, sharedOutbox, sharedSlices, sharedTransfers, isLoadedFor }: SaversOptions) {
  /**
   * Does not ask for `authed`: a lost connection clears that, and messages written offline must be saved all the same.
   */
  const canPersistDeliverySlice = (userId: string | null): userId is string => userId !== null && isLoadedFor(userId);

  /**
   * When the user deletes the browser's data, no tab has taken anything back, so the first tab that notices stores all
   * again. The outbox comes last: a later tab that finds it must not bring back older values. Firefox tells no page of
   * the deletion, so every task looks for it first.
   */
  function restoreDeletedData(userId: string): void {
    if (!sharedOutbox.isDeleted(userId)) return;
    for (const slice of Object.values(sharedSlices)) slice.restore(userId);
    sharedTransfers.restore(userId);
    saveBoardScheduleForUser(userId, store.get().boardScheduledPosts);
    saveHistoryCacheForUser(userId, store.get());
    sharedOutbox.save(userId);
  }

  const forLoadedUser = (task: UserTask) => () => {
    const { selfId } = store.get();
    if (!canPersistDeliverySlice(selfId)) return;
    restoreDeletedData(selfId);
    task(selfId);
  };

  function createSaver(delayMs: number, write: UserTask) {
    const debouncer = createDebouncer(forLoadedUser(write), delayMs);
    return { schedule: () => debouncer.schedule(), scheduleOnce: debouncer.scheduleOnce, flush: debouncer.runNow };
  }

  /**
   * Takes over the other tabs' deletions first and their outbox second. The other way round, a waiting message that the
   * user has deleted in another tab could look like a lost one, and would be stored again.
   */
  function adoptOutbox(userId: string): void {
    sharedSlices.hiddenMessages.adopt(userId);
    sharedOutbox.adopt(userId);
  }

  const slices = createSaver(SMALL_SLICE_DELAY_MS, (userId) => {
    for (const slice of Object.values(sharedSlices)) slice.save(userId);
  });
  const outbox = createSaver(SMALL_SLICE_DELAY_MS, (userId) => {
    sharedSlices.hiddenMessages.save(userId);
    sharedOutbox.save(userId);
    if (!shouldMirrorOutbox(store.get(), getServiceWorkerOutboxUser())) return;
    void syncOutboxToServiceWorker(userId, sharedOutbox.forWorker());
  });
  const fileTransfers = createSaver(LARGE_SLICE_DELAY_MS, sharedTransfers.save);
  let storedLines: readonly ChatMessage[] = [];
  const history = createSaver(LARGE_SLICE_DELAY_MS, (userId) => {
    // Another tab's waiting message may have its line only in the stored snapshot, which is about to be replaced.
    // Reading the stored outbox first brings that line into this tab, and so into the new snapshot.
    adoptOutbox(userId);
    saveHistoryCacheForUser(userId, store.get());
    storedLines = listIrreplaceableLines(store.get());
    saveUnsentFiles(userId, store.get());
  });

  const hurryHistory = createDebouncer(() => {
    if (!sameInputs(storedLines, listIrreplaceableLines(store.get()))) history.flush();
  }, LARGE_SLICE_DELAY_MS);

  /**
   * Soon when a message has failed, or an answer has arrived: the stored line would be lost, or would later pass for a
   * failed one. Otherwise seldom. Looking for such lines in all chats is too dear for every change.
   */
  function scheduleSaveHistoryCache(): void {
    history.scheduleOnce(HISTORY_DELAY_MS);
    hurryHistory.scheduleOnce();
  }

  store.watch((state) => Object.values(sharedSlices).map((slice) => slice.get(state)), slices.schedule);

  /**
   * Stores a message that has just been sent and, right after it, the removal of its draft. If the page dies a moment
   * later, the message is not lost, and the next page does not show its text as a draft to be sent again.
   */
  function flushSaveOutbox(): void {
    outbox.flush();
    slices.flush();
  }

  /** On a full device the rest may remove the snapshot. Written last, it is cut to the room that is left. */
  function flushAll(): void {
    slices.flush();
    outbox.flush();
    fileTransfers.flush();
    history.flush();
  }

  return {
    scheduleSaveOutbox: outbox.schedule,
    scheduleSaveFileTransfers: fileTransfers.schedule,
    scheduleSaveHistoryCache,
    flushSaveOutbox,
    flushSaveFileTransfers: fileTransfers.flush,
    flushAll,
    /** Takes over what other tabs have stored meanwhile. */
    adoptOutbox: forLoadedUser(adoptOutbox),
  };
}

export type Savers = ReturnType<typeof createSavers>;
