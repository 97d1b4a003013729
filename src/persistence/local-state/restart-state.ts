import type { AppState } from "../../core/model/app-state";
import { conversationKey, normalizeChatTarget } from "../../core/model/chat-target";
import { getFieldsAsIn, getOwnProfile, PROFILE_DRAFTS } from "../../core/model/state/account/own-profile";
import { applyNavigation } from "../../core/model/state/navigation";
import { tabStorage } from "../../core/platform/storage";
import { RESTART_STATE_KEY } from "../../core/platform/updates/reload";
import { asFlag, asInteger, asOneOf, asRawText, asRecord, asText, type UnknownRecord } from "../../core/readers";
import type { Store } from "../../core/store";
import { loadDraftsForUser, normalizeDrafts } from "../stores/drafts";

const VERSION = 1;

// What the user was looking at and typing, carried over a reload that the client starts itself. What the tabs share is
// not in it: that is on the device, where another tab may change it before the user is back here. Only the drafts that the
// device had no room for go along.

function readSnapshot(stored: UnknownRecord) {
  return {
    page: asOneOf(stored.page, ["main", "search", "profile", "user", "group", "board", "files"]) ?? undefined,
    userViewId: asText(stored.userViewId) || null,
    groupViewId: asText(stored.groupViewId) || null,
    boardViewId: asText(stored.boardViewId) || null,
    selected: normalizeChatTarget(stored.selected),
    input: asRawText(stored.input),
    drafts: normalizeDrafts(stored.drafts),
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

function unstoredDrafts({ selfId, drafts }: AppState): AppState["drafts"] {
  const stored = loadDraftsForUser(selfId ?? "");
  return Object.fromEntries(Object.entries(drafts).filter(([key, text]) => stored[key] !== text));
}

/** Comes after everything has been written to the device. */
function save(state: AppState): void {
  const { editing, selected } = state;
  // An edit does not survive the reload, and its text must not turn into a new message.
  const input = selected && editing?.key === conversationKey(selected) ? editing.prevDraft : state.input;
  // What the profile says already would be taken for an edit after the reload, when the profile is not known yet.
  const savedFields = getFieldsAsIn(getOwnProfile(state), state).map((field) => [PROFILE_DRAFTS[field], ""]);
  const typed = { ...state, input, drafts: unstoredDrafts(state), ...Object.fromEntries(savedFields) };
  tabStorage.setJson(RESTART_STATE_KEY, { v: VERSION, ...readSnapshot(typed) });
}

function consume(): RestartSnapshot | null {
  const stored = asRecord(tabStorage.getJson(RESTART_STATE_KEY));
  tabStorage.remove(RESTART_STATE_KEY);
  return stored.v === VERSION ? readSnapshot(stored) : null;
}

export const restartStateFeature = { save, consume };

function mergeRestartSnapshot(state: AppState, snapshot: RestartSnapshot): AppState {
  return applyNavigation({ ...state, ...snapshot, page: state.page }, snapshot);
}

/** Must run before hydration is installed, which would save a stranger's restored text under the new account. */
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
