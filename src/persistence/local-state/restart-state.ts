/** What the user was looking at and typing, carried over a reload that the client starts itself. */
import type { AppState } from "../../core/model/app-state";
import { conversationKey, normalizeChatTarget } from "../../core/model/chat-target";
import { applyNavigation } from "../../core/model/state/navigation";
import { tabStorage } from "../../core/platform/storage";
import { RESTART_STATE_KEY } from "../../core/platform/updates/reload";
import { asFlag, asInteger, asOneOf, asRawText, asRecord, asText, type UnknownRecord } from "../../core/readers";
import type { Store } from "../../core/store";
import { normalizeArchivedList, normalizePins } from "../stores/chat-lists";
import { applyDraftsFromSource } from "../stores/delivery-state";
import { normalizeDrafts } from "../stores/drafts";

const VERSION = 1;

function readSnapshot(stored: UnknownRecord) {
  return {
    page: asOneOf(stored.page, ["main", "search", "profile", "user", "group", "board", "files"]) ?? undefined,
    userViewId: asText(stored.userViewId) || null,
    groupViewId: asText(stored.groupViewId) || null,
    boardViewId: asText(stored.boardViewId) || null,
    selected: normalizeChatTarget(stored.selected),
    input: asRawText(stored.input),
    drafts: normalizeDrafts(stored.drafts),
    pinned: normalizePins(stored.pinned),
    archived: normalizeArchivedList(stored.archived),
    chatSearchOpen: asFlag(stored.chatSearchOpen),
    chatSearchQuery: asRawText(stored.chatSearchQuery),
    chatSearchDate: asRawText(stored.chatSearchDate),
    chatSearchFilter: asOneOf(stored.chatSearchFilter, ["media", "files", "links", "music", "voice"]) ?? "all",
    chatSearchPos: asInteger(stored.chatSearchPos) ?? 0,
    searchQuery: asRawText(stored.searchQuery),
    profileDraftDisplayName: asRawText(stored.profileDraftDisplayName),
    profileDraftHandle: asRawText(stored.profileDraftHandle),
    profileDraftBio: asRawText(stored.profileDraftBio),
    profileDraftStatus: asRawText(stored.profileDraftStatus),
  } satisfies Partial<AppState>;
}

type RestartSnapshot = ReturnType<typeof readSnapshot>;

function save(state: AppState): void {
  const { editing, selected } = state;
  // An edit does not survive the reload, and its text must not turn into a new message.
  const input = selected && editing?.key === conversationKey(selected) ? editing.prevDraft : state.input;
  tabStorage.setJson(RESTART_STATE_KEY, { v: VERSION, ...readSnapshot({ ...state, input }) });
}

function consume(): RestartSnapshot | null {
  const stored = asRecord(tabStorage.getJson(RESTART_STATE_KEY));
  tabStorage.remove(RESTART_STATE_KEY);
  return stored.v === VERSION ? readSnapshot(stored) : null;
}

export const restartStateFeature = { save, consume };

function mergeRestartSnapshot(state: AppState, snapshot: RestartSnapshot): AppState {
  const merged = applyNavigation({ ...state, ...snapshot, page: state.page }, snapshot);
  return applyDraftsFromSource(merged, snapshot.drafts, { source: "cache" });
}

/** Must run before hydration is installed, which would save a stranger's restored drafts under the new account. */
export function applyRestartState(store: Store, setComposerText: (text: string) => void): void {
  const snapshot = restartStateFeature.consume();
  if (!snapshot) return;

  function show(shown: RestartSnapshot): void {
    setComposerText(shown.input);
    store.set((state) => mergeRestartSnapshot(state, shown));
  }

  const ownerId = store.get().authRememberedId;
  show(snapshot);
  store.once(
    (state) => state.selfId,
    () => store.get().selfId !== ownerId && show(readSnapshot({ page: "main" })),
  );
}
