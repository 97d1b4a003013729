import type { AppState } from "../../core/model/app-state";
import { conversationKey, roomKey } from "../../core/model/chat-target";
import type { UserProfile } from "../../core/model/directory";
import type { Send } from "../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../core/model/message";
import { isSignedInAndConnected } from "../../core/model/state/account/online";
import { getPageViewTarget } from "../../core/model/state/navigation";
import { createChangeDetector, memoizeLast } from "../../core/same-inputs";
import type { Store } from "../../core/store";

/** A large group's members are asked about little by little, so that the user's own requests need not queue. */
const MAX_AWAITED = 20;

const authorsOf = memoizeLast((messages: readonly ChatMessage[] = []) => [
  ...new Set(messages.map(({ from }) => from)),
]);

function peopleOnShow(state: AppState): string[] {
  const { conversations, selected, groups, boards } = state;
  const viewed = getPageViewTarget(state) ?? state.rightPanel;
  const requests = [state.pendingGroupInvites, state.pendingBoardInvites, state.pendingGroupJoinRequests].flat();
  return [
    ...state.pendingIn,
    ...state.pendingOut,
    ...requests.map(({ from }) => from),
    ...state.searchResults.flatMap(({ id, group, board }) => (group || board ? [] : id)),
    ...authorsOf(selected ? conversations[conversationKey(selected)] : undefined),
    // The sidebar shows who wrote last.
    ...[...groups, ...boards].flatMap(({ id }) => conversations[roomKey(id)]?.at(-1)?.from ?? []),
    ...(groups.find(({ id }) => id === viewed?.id)?.members ?? []),
  ];
}

/**
 * The server names only the user's contacts by itself. Anybody else on show, such as a stranger who asks to become one
 * or a member of a group, would be a mere number. So the client asks who they are, once per sign-in.
 */
export function createUnknownPeopleFeature({ store, send }: { store: Store; send: Send }) {
  const hasChanged = createChangeDetector();
  /** Who was asked about, with the profile known until then: an answer always puts a new one in its place. */
  const asked = new Map<string, UserProfile | undefined>();

  function askWhoTheyAre(): void {
    const state = store.get();
    const { profiles, friends, selfId } = state;
    const online = isSignedInAndConnected(state);
    const { conversations, selected, groups, page, rightPanel, searchResults, pendingIn, pendingOut } = state;
    const lists = [conversations, selected, groups, page, rightPanel, searchResults, pendingIn, pendingOut];
    if (!hasChanged(online, profiles, friends, ...lists)) return;
    if (!online) {
      asked.clear();
      return;
    }

    const known = new Set(["", selfId, ...friends.map(({ id }) => id), ...asked.keys()]);
    const unknown = new Set(peopleOnShow(state).filter((id) => !known.has(id)));
    const awaited = [...asked].filter(([id, before]) => profiles[id] === before).length;
    for (const id of [...unknown].slice(0, Math.max(0, MAX_AWAITED - awaited))) {
      asked.set(id, profiles[id]);
      send({ type: "profile_get", id });
    }
  }

  return {
    installEventListeners(): void {
      store.subscribe(askWhoTheyAre);
      askWhoTheyAre();
    },
  };
}
