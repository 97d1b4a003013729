import { onlineFingerprint } from "../core/model/state/signatures";
import { memoizeLast } from "../core/same-inputs";
import { hasWhenOnlineOutbox } from "../persistence/outbox/outbox-records";
import { canDrainOutbox } from "../persistence/stores/delivery-guards";
import type { AppContext } from "./app-context";

/** Runs what has to follow certain changes of the state, whatever has made them. */
export function installStoreSyncWatchers({ store, features }: AppContext): void {
  // A new connection, or a list of chats from the server, refreshes the sidebar's previews.
  store.watch(
    ({ rosterSync, groups, boards, conn, authed }) => [rosterSync.lastServerAt, groups, boards, conn, authed],
    ({ authed }) => {
      if (authed) features.historyFeature.refreshPreviews();
    },
  );

  store.watch(
    ({ authed }) => [authed],
    ({ authed, selfId, conn }) => {
      if (authed) features.pageNavigationFeature.refreshShown();
      // A session can end while its socket stays open, and messages are missed from then on just the same.
      else if (selfId && conn === "connected") features.historyFeature.onDisconnect();
    },
  );

  // A contact who comes online gets the messages that have waited for that. The fingerprint walks every contact, so it is
  // taken only while there are such messages.
  const fingerprint = memoizeLast(onlineFingerprint);
  store.watch(
    ({ outbox, friends }) => [hasWhenOnlineOutbox(outbox) && fingerprint(friends)],
    (state) => {
      if (hasWhenOnlineOutbox(state.outbox) && canDrainOutbox(state)) features.outboxFeature.drainOutbox();
    },
  );
}
