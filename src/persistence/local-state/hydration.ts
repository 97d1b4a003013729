/*
 * Builds one new state out of what the device keeps for a user and what the store holds, and sets
 * it in a single step. Each helper takes a state and returns the next, and their order matters:
 * file transfers come first because restoring unsent files reads them, the history brings the
 * lines that the outbox is then compared with, and drafts come last. The loaded user id prevents a
 * second run until it is reset or another user signs in. Once the state is set, saving the outbox
 * and syncing it from the service worker are started.
 */
import { uniqueBy } from "../../core/lists";
import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import type { OutboxMap } from "../../core/model/composer";
import type { FileTransfer } from "../../core/model/files";
import type { ChatMessage } from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { withHistorySyncs } from "../history/history-sync";
import { withMark } from "../messages/delivery-marks";
import { isCalledOff, withHiddenMessages } from "../messages/local-removal";
import { mergeConversations } from "../messages/merge-messages";
import { withStoredRequests } from "../messages/requests";
import { markWithoutId } from "../outbox/message-stage";
import { findLine, updateOwnLines, withRestoredLines } from "../outbox/outbox-lines";
import { groupByChat, listOutbox } from "../outbox/outbox-records";
import { loadHistoryCacheForUser } from "../snapshot/snapshot-store";
import { withUnsentFiles } from "../snapshot/unsent-files";
import { loadBoardScheduleForUser } from "../stores/board-schedule";
import { applyChatFoldersFromSource } from "../stores/chat-folders";
import { needsFileTransfersReconcile } from "../stores/delivery-guards";
import { applyDraftsFromSource, applyFileTransfersFromSource, applyOutboxFromSource } from "../stores/delivery-state";
import { setDraft } from "../stores/drafts";
import { mergeFileTransfers } from "../stores/file-transfers";
import { mergePinnedMessages } from "../stores/pinned-messages";
import type { SharedSlices } from "./shared-slices";

const FROM_DEVICE = { source: "cache" } as const;

interface HydrationOptions {
  store: Store;
  loadOutbox: (userId: string) => OutboxMap;
  sharedSlices: SharedSlices;
  loadFileTransfers: (userId: string) => FileTransfer[];
  setComposerText: (text: string) => void;
  scheduleSaveOutbox: () => void;
  syncOutboxFromServiceWorker: (userId: string) => unknown;
}

/** Once per sign-in, joins what the device keeps for the user with what the state holds already. The state wins. */
export function createUserLocalStateHydrationFeature(options: HydrationOptions) {
  const { store, loadOutbox, sharedSlices, loadFileTransfers } = options;
  let loadedUserId: string | null = null;

  /** Answers true when it changed the state. */
  function maybeHydrateLocalState(): boolean {
    const before = store.get();
    const userId = before.selfId;
    if (!before.authed || !userId || userId === loadedUserId) return false;
    // Set before the work, so that a call from a store subscriber during it finds the user loaded
    // and returns false.
    loadedUserId = userId;

    const restored = [withLists, withFolders, withHistory].reduce(
      (next, add) => add(next, userId, sharedSlices),
      withTransfers(before, userId, loadFileTransfers(userId)),
    );
    const hydrated = withDrafts(withOutbox(restored, loadOutbox(userId)), sharedSlices.drafts.load(userId));
    // The field is filled before the store is set, because a redraw by a subscriber may read it.
    if (hydrated.input !== before.input) options.setComposerText(hydrated.input);
    // For this to lose no change, no await may come between the read of `before` and this line.
    store.set(() => hydrated);

    options.scheduleSaveOutbox();
    options.syncOutboxFromServiceWorker(userId);
    return true;
  }

  function resetLoadedForUser(): void {
    loadedUserId = null;
  }

  return { maybeHydrateLocalState, resetLoadedForUser, isLoadedFor: (userId: string) => userId === loadedUserId };
}

export type UserLocalStateHydrationFeature = ReturnType<typeof createUserLocalStateHydrationFeature>;

/**
 * For pinned and archived chats the order of the state comes first, and stored keys that it lacks
 * follow: [b] with a stored [a, b] becomes [b, a].
 */
function withLists(state: AppState, userId: string, shared: SharedSlices): AppState {
  const posts = uniqueBy([...loadBoardScheduleForUser(userId), ...state.boardScheduledPosts], ({ id }) => id);
  return {
    ...state,
    pinned: [...new Set([...state.pinned, ...shared.pinned.load(userId)])],
    archived: [...new Set([...state.archived, ...shared.archived.load(userId)])],
    pinnedMessages: mergePinnedMessages(shared.pinnedMessages.load(userId), state.pinnedMessages),
    pinnedBarHidden: { ...shared.pinnedBarHidden.load(userId), ...state.pinnedBarHidden },
    boardScheduledPosts: posts.sort((a, b) => a.scheduleAt - b.scheduleAt),
  };
}

function withFolders(state: AppState, userId: string, shared: SharedSlices): AppState {
  const stored = shared.chatFolders.load(userId);
  // The value "all" counts as no choice made yet, so the stored folder is opened; another value in
  // the state stands.
  const active = state.sidebarFolderId === "all" ? stored.active : state.sidebarFolderId;
  return applyChatFoldersFromSource(state, { active, folders: [...state.chatFolders, ...stored.folders] }, FROM_DEVICE);
}

function withTransfers(state: AppState, userId: string, stored: FileTransfer[]): AppState {
  // Asked of the state before the merge. If the answer is no, the stored transfers are left out
  // and the state's own list goes through alone.
  const reconcilePending = needsFileTransfersReconcile(state, userId);
  const transfers = mergeFileTransfers(state.fileTransfers, reconcilePending ? stored : []);
  return applyFileTransfersFromSource(state, transfers, { ...FROM_DEVICE, reconcilePending });
}

function withHistory(state: AppState, userId: string, shared: SharedSlices): AppState {
  const stored = loadHistoryCacheForUser(userId);
  // A chat that the state already has a sync record for keeps it; the stored one is ignored whole,
  // not merged field by field.
  const unknown = Object.entries(stored.historySync).filter(([key]) => !state.historySync[key]);
  // The stored record may say that a chat has no older messages. Only the server can know that, so it is asked again.
  const records = unknown.map(([key, record]) => [key, { ...record, hasMore: record.hasMore || null }]);
  const restored = {
    ...withHistorySyncs(state, Object.fromEntries(records)),
    conversations: mergeConversations(
      withUnsentFiles(userId, stored.conversations, state.fileTransfers),
      state.conversations,
    ),
  };
  // The snapshot of a tab that has not heard of the deletion may still hold the messages.
  return withStoredRequests(withHiddenMessages(restored, shared.hiddenMessages.load(userId)));
}

/**
 * The snapshot of the chats and the outbox are written at different moments. So a stored line may lack its entry, and
 * an entry its line.
 */
function withOutbox(state: AppState, stored: OutboxMap): AppState {
  const items = uniqueBy([...listOutbox(stored), ...listOutbox(state.outbox)], ({ localId }) => localId);
  // A line with an id has been accepted by the server, so keeping its entry would send it again;
  // an entry that was called off is dropped as well. Both checks need the history to be restored
  // already.
  const outbox = groupByChat(items.filter((item) => !findLine(state, item)?.id && !isCalledOff(state, item)));

  // Lines with a file are passed over here, since withUnsentFiles has dealt with the stored ones.
  const isWithoutId = ({ id, attachment }: ChatMessage) => !id && !attachment;
  const marked = Object.keys(state.conversations).reduce(
    (next, key) =>
      updateOwnLines(next, key, isWithoutId, (line) =>
        withMark(line, markWithoutId(outbox[key]?.find(({ localId }) => localId === line.localId))),
      ),
    state,
  );
  return applyOutboxFromSource(withRestoredLines(marked, outbox), outbox, FROM_DEVICE);
}

/** The open chat may have come with a restart of the client. Another tab may have changed or sent its draft since. */
function withDrafts(state: AppState, stored: ByChat<string>): AppState {
  const drafts = { ...stored, ...state.drafts };
  const key = selectedConversationKey(state);
  // setDraft answers the same object when the text changes nothing, so this tells whether the
  // input already agrees with the joined drafts. If not, the draft wins. Where the state has no
  // draft of its own for the chat, an input of "draft" gives way to a stored "changed", or to an
  // empty field when the stored draft is gone.
  const isUnchanged = setDraft(drafts, key, state.input) === drafts;
  return applyDraftsFromSource(
    { ...state, input: isUnchanged ? state.input : (drafts[key] ?? "") },
    drafts,
    FROM_DEVICE,
  );
}
