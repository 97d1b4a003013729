/*
 * Builds the persistence parts of one tab around a single store and connects them. The shared
 * outbox, slices and transfers hold what the tabs have in common; the savers write them, and
 * hydration is given their load functions. Storage events from other tabs come in through one
 * handler, which picks the part to update by the key. Some parts need each other, so two links are
 * looked up only when used, and the order of the constants matters.
 */
import { lateBound } from "../../core/async/late-bound";
import type { ReportIncident } from "../../core/diagnostics/report-incident";
import type { Send } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import { createDelivery } from "../outbox/delivery";
import { createOutboxFeature } from "../outbox/outbox-feature";
import { outboxKey } from "../outbox/outbox-store";
import { createSharedOutbox } from "../outbox/shared-outbox";
import { fileTransfersKey } from "../stores/file-transfers";
import { joinReadMarks, lastReadKeyFor, loadLastReadForUser } from "../stores/last-read";
import { createUserLocalStateHydrationFeature } from "./hydration";
import { createSavers, type Savers } from "./savers";
import { createSharedSlices } from "./shared-slices";
import { createSharedTransfers } from "./shared-transfers";

interface LocalStateOptions {
  store: Store;
  send: Send;
  catchUp: (chatKey: string, afterId?: number) => Promise<boolean>;
  reportIncident: ReportIncident;
  keepWhileHidden: (isNeeded: boolean) => void;
  getComposerText: () => string;
  setComposerText: (text: string) => void;
}

/** One tab's hold on the user's data: loading it, saving it, sharing it with the other tabs, and sending what waits. */
export function createLocalState(options: LocalStateOptions) {
  const { store, send, catchUp, reportIncident, keepWhileHidden, ...composer } = options;
  // The savers need `sharedOutbox`, which needs `delivery`, which needs the savers. The getter
  // breaks this circle, as long as nothing calls it before `savers` is set.
  const delivery = createDelivery({ store, catchUp, savers: lateBound((): Savers => savers, "savers") });
  const sharedOutbox = createSharedOutbox(store, delivery);
  const sharedSlices = createSharedSlices({ store, ...composer });
  const sharedTransfers = createSharedTransfers(store);
  // Reads `hydration` at call time, because the savers need this check before that constant
  // exists. An earlier call would throw.
  const isLoadedFor = (userId: string): boolean => hydration.isLoadedFor(userId);
  const savers = createSavers({ store, sharedOutbox, sharedSlices, sharedTransfers, isLoadedFor });
  const outboxFeature = createOutboxFeature({
    store,
    send,
    delivery,
    savers,
    unsharedOutbox: sharedOutbox.unshared,
    catchUp,
    reportIncident,
    keepWhileHidden,
  });
  const hydration = createUserLocalStateHydrationFeature({
    store,
    setComposerText: composer.setComposerText,
    loadOutbox: sharedOutbox.load,
    sharedSlices,
    loadFileTransfers: sharedTransfers.load,
    scheduleSaveOutbox: savers.scheduleSaveOutbox,
    syncOutboxFromServiceWorker: outboxFeature.syncFromServiceWorker,
  });

  /**
   * Another tab has written this key. Without a key, the user has deleted the browser's data, which the savers notice.
   * A drain begins by adopting the stored outbox.
   */
  function onStorageChange(key: string | null): void {
    const { selfId } = store.get();
    if (!selfId || !isLoadedFor(selfId)) return;
    // If the stored outbox is gone, this call first stores this tab's data again and only then
    // adopts.
    if (key === null) savers.adoptOutbox();
    if (key === outboxKey(selfId)) outboxFeature.drainOutbox();
    if (key === fileTransfersKey(selfId)) sharedTransfers.adopt(selfId);
    if (key === lastReadKeyFor(selfId)) {
      // The stored marks are joined with this tab's own instead of replacing them, since both tabs
      // may have read on.
      store.set((state) => ({ ...state, lastRead: joinReadMarks(state.lastRead, loadLastReadForUser(selfId)) }));
    }
    for (const slice of Object.values(sharedSlices)) if (key === slice.keyFor(selfId)) slice.adopt(selfId);
  }

  return { delivery, savers, outboxFeature, hydration, onStorageChange };
}
