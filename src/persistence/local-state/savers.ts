import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
import type { Store } from "../../core/store";
import type { SharedOutbox } from "../outbox/shared-outbox";
import { getServiceWorkerOutboxUser, syncOutboxToServiceWorker } from "../outbox/worker-copy";
import { saveHistoryCacheForUser } from "../snapshot/snapshot-store";
import { shouldMirrorOutbox } from "../stores/delivery-guards";
import { savePinnedMessagesForUser } from "../stores/pinned-messages";
import type { SharedDrafts } from "./shared-drafts";
import type { SharedTransfers } from "./shared-transfers";

const SMALL_SLICE_DELAY_MS = 420;
const LARGE_SLICE_DELAY_MS = 650;

interface SaversOptions {
  store: Store;
  sharedOutbox: SharedOutbox;
  sharedDrafts: SharedDrafts;
  sharedTransfers: SharedTransfers;
  isLoadedFor: (userId: string) => boolean;
}

type UserTask = (userId: string, state: AppState) => void;

/** Storage is slow and synchronous, so each slice is written a moment after its last change, or at once by its flush. */
export function createSavers({ store, sharedOutbox, sharedDrafts, sharedTransfers, isLoadedFor }: SaversOptions) {
  /** Not tied to `authed`, which every lost connection clears: that is when saving matters most. */
  const canPersistDeliverySlice = (userId: string | null): userId is string => userId !== null && isLoadedFor(userId);
  const forLoadedUser = (task: UserTask) => () => {
    const state = store.get();
    if (canPersistDeliverySlice(state.selfId)) task(state.selfId, state);
  };

  function createSaver(delayMs: number, write: UserTask) {
    const debouncer = createDebouncer(forLoadedUser(write), delayMs);
    return { schedule: () => debouncer.schedule(), flush: debouncer.runNow, flushPending: debouncer.flush };
  }

  const drafts = createSaver(SMALL_SLICE_DELAY_MS, sharedDrafts.save);
  const outbox = createSaver(SMALL_SLICE_DELAY_MS, (userId) => {
    sharedOutbox.save(userId);
    if (!shouldMirrorOutbox(store.get(), getServiceWorkerOutboxUser())) return;
    void syncOutboxToServiceWorker(userId, sharedOutbox.forWorker());
  });
  const pinnedMessages = createSaver(SMALL_SLICE_DELAY_MS, (userId, state) =>
    savePinnedMessagesForUser(userId, state.pinnedMessages),
  );
  const fileTransfers = createSaver(LARGE_SLICE_DELAY_MS, sharedTransfers.save);
  const history = createSaver(LARGE_SLICE_DELAY_MS, (userId) => {
    // The snapshot about to be replaced may hold the only stored copy of another tab's waiting line.
    sharedOutbox.adopt(userId);
    saveHistoryCacheForUser(userId, store.get());
  });

  const { flush: flushSaveDrafts } = drafts;
  const { flush: flushSaveOutbox } = outbox;
  const { flush: flushSaveFileTransfers } = fileTransfers;
  const { flush: flushHistoryCache } = history;
  // Only after a change: an idle tab would write its old pins over those of another.
  const { flushPending: flushSavePinnedMessages } = pinnedMessages;

  function flushRuntimeDelivery(): void {
    flushSaveDrafts();
    flushSaveOutbox();
    flushSaveFileTransfers();
  }

  /** The outbox comes after the snapshot, which it pushes out when the storage cannot hold both. */
  function flushAll(): void {
    flushHistoryCache();
    flushRuntimeDelivery();
    flushSavePinnedMessages();
  }

  return {
    scheduleSaveDrafts: drafts.schedule,
    scheduleSaveOutbox: outbox.schedule,
    scheduleSavePinnedMessages: pinnedMessages.schedule,
    scheduleSaveFileTransfers: fileTransfers.schedule,
    scheduleSaveHistoryCache: history.schedule,
    flushSaveOutbox,
    flushSaveFileTransfers,
    flushAll,
    // What other tabs have stored meanwhile.
    adoptOutbox: forLoadedUser(sharedOutbox.adopt),
    adoptDrafts: forLoadedUser(sharedDrafts.adopt),
    adoptFileTransfers: forLoadedUser(sharedTransfers.adopt),
  };
}

export type Savers = ReturnType<typeof createSavers>;
