import type { AppState } from "../core/model/app-state";
import { onlineFingerprint } from "../core/model/state/signatures";
import { createChangeDetector, memoizeLast } from "../core/same-inputs";
import { hasWhenOnlineOutbox } from "../persistence/outbox/outbox-records";
import { canDrainOutbox } from "../persistence/stores/delivery-guards";
import type { AppContext } from "./app-context";

type Watcher = (state: AppState) => void;

/** A new connection, or a list of chats from the server, refreshes the sidebar's previews. */
function watchListsAndConnection({ features }: AppContext): Watcher {
  const changed = createChangeDetector();
  return (state) => {
    const { rosterSync, groups, boards, conn, authed } = state;
    const isNews = changed(rosterSync.lastServerAt, groups, boards, conn, authed);
    if (isNews && state.authed) features.historyFeature.refreshPreviews();
  };
}

function watchSignIn({ features }: AppContext): Watcher {
  const changed = createChangeDetector();
  return ({ authed }) => {
    if (changed(authed) && authed) features.pageNavigationFeature.refreshShown();
  };
}

function watchContactsComingOnline({ features }: AppContext): Watcher {
  const fingerprint = memoizeLast(onlineFingerprint);
  const changed = createChangeDetector();
  return (state) => {
    // The fingerprint walks every contact, so it is taken only while a message waits for one of them.
    if (!changed(hasWhenOnlineOutbox(state.outbox) && fingerprint(state.friends))) return;
    if (hasWhenOnlineOutbox(state.outbox) && canDrainOutbox(state)) features.outboxFeature.drainOutbox();
  };
}

/** A session can end while its socket stays open, and messages are missed from then on just the same. */
function watchSessionEnd({ features }: AppContext): Watcher {
  const changed = createChangeDetector();
  return ({ authed, selfId, conn }) => {
    if (changed(authed) && !authed && selfId && conn === "connected") features.historyFeature.onDisconnect();
  };
}

const WATCHERS = [watchListsAndConnection, watchSignIn, watchContactsComingOnline, watchSessionEnd];

/** Runs what has to follow certain changes of the state, whatever has made them. */
export function installStoreSyncWatchers(app: AppContext): void {
  for (const createWatcher of WATCHERS) {
    const watcher = createWatcher(app);
    const run = () => watcher(app.store.get());
    // Nobody is signed in yet, so this first run only records the values to compare with.
    run();
    app.store.subscribe(run);
  }
}
