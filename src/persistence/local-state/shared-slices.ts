import type { AppState, ChatFolder } from "../../core/model/app-state";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { hasSameJson } from "../../core/records";
import { memoizeLast } from "../../core/same-inputs";
import type { Store } from "../../core/store";
import { withHiddenMessages } from "../messages/local-removal";
import { applyChatFoldersLocal, type ChatFoldersState, shareChatFolders } from "../stores/chat-folders";
import { shareArchived, sharePins } from "../stores/chat-lists";
import { shareDrafts } from "../stores/drafts";
import { shareHiddenMessages } from "../stores/hidden-messages";
import { sharePinnedBarHidden, sharePinnedMessages } from "../stores/pinned-messages";
import type { SharedValue } from "../stores/user-store";

interface SharedSlicesOptions {
  store: Store;
  getComposerText: () => string;
  setComposerText: (text: string) => void;
}

/** The small parts of the state that all tabs of a user have in common. */
export function createSharedSlices({ store, getComposerText, setComposerText }: SharedSlicesOptions) {
  /** `get` gives the same object until the value changes: the savers tell a change by that. */
  function share<Value>(
    shared: SharedValue<Value>,
    get: (state: AppState) => Value,
    install: (state: AppState, value: Value) => AppState,
  ) {
    /** Takes over what other tabs have changed. */
    function adopt(userId: string): void {
      const mine = get(store.get());
      const merged = shared.adopt(userId, mine);
      if (merged !== mine) store.set(install(store.get(), merged));
    }

    function save(userId: string): void {
      adopt(userId);
      shared.save(userId, get(store.get()));
    }

    return { keyFor: shared.keyFor, load: shared.load, restore: shared.restore, get, adopt, save };
  }

  function shareField<Name extends keyof AppState>(name: Name, shared: SharedValue<AppState[Name]>) {
    return share(
      shared,
      (state) => state[name],
      (state, value) => ({ ...state, [name]: value }),
    );
  }

  /** A composer that shows nothing but its chat's draft goes on showing it when another tab has changed or sent it. */
  function withDrafts(state: AppState, drafts: AppState["drafts"]): AppState {
    const key = selectedConversationKey(state);
    const [before = "", after = ""] = [state.drafts[key], drafts[key]];
    const { editing } = state;
    const shown = editing ? editing.prevDraft : getComposerText();
    if (before === after || shown !== before) return { ...state, drafts };
    // The composer shows the draft again when the edit ends.
    if (editing) return { ...state, drafts, editing: { ...editing, prevDraft: after } };
    setComposerText(after);
    return { ...state, drafts, input: after };
  }

  return {
    drafts: share(shareDrafts(), (state) => state.drafts, withDrafts),
    pinned: shareField("pinned", sharePins()),
    archived: shareField("archived", shareArchived()),
    pinnedMessages: shareField("pinnedMessages", sharePinnedMessages()),
    pinnedBarHidden: shareField("pinnedBarHidden", sharePinnedBarHidden()),
    hiddenMessages: share(shareHiddenMessages(), (state) => state.hiddenMessages, withHiddenMessages),
    chatFolders: share(shareChatFolders(), getFolders, withFolders),
  };
}

export type SharedSlices = ReturnType<typeof createSharedSlices>;

const foldersState = memoizeLast(
  (active: string, folders: ChatFolder[]): ChatFoldersState => ({ v: 1, active, folders }),
);

function getFolders({ chatFolders, sidebarFolderId }: AppState): ChatFoldersState {
  return foldersState(sidebarFolderId, chatFolders);
}

/** The folders are common to all tabs, but each tab shows the one that was chosen in it. */
function withFolders(state: AppState, { folders }: ChatFoldersState): AppState {
  if (hasSameJson(folders, state.chatFolders)) return state;
  return applyChatFoldersLocal(state, { active: state.sidebarFolderId, folders });
}
