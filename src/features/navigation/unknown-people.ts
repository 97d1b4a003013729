import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
import { conversationKey, roomKey } from "../../core/model/chat-target";
import { UNKNOWN_PEER } from "../../core/model/files";
import type { Send } from "../../core/model/frames/gateway-message";
import { isSignedInAndConnected } from "../../core/model/state/account/online";
import { getPageViewTarget } from "../../core/model/state/navigation";
import type { Store } from "../../core/store";

/** Many people are asked about little by little, so that the user's own requests need not queue. */
const MAX_AT_ONCE = 10;
const PAUSE_MS = 100;

/** As many as a long chat draws at once. */
const MAX_LINES = 240;
/** Several screens full. Nobody reads the whole list of a large room, or of all files. */
const MAX_LISTED = 100;

/** The authors of the messages, and of those that they answer or forward. */
function authorsOnShow({ selected, conversations, historyVirtualStart }: AppState): string[] {
  if (!selected) return [];
  const key = conversationKey(selected);
  const messages = conversations[key] ?? [];
  const start = historyVirtualStart[key] ?? 0;
  // The end as well: no start is known of a chat that was never scrolled, or that is read from its first message.
  return [...messages.slice(start, start + MAX_LINES), ...messages.slice(-MAX_LINES)].flatMap(
    ({ from, reply, forward }) => [from, (reply ?? forward)?.from ?? ""],
  );
}

/** Who has sent or got the files that the files page lists, or those of the open room. */
function partnersOnShow({ page, selected, fileOffersIn, fileTransfers }: AppState): string[] {
  const isPage = page === "files";
  const transfers = fileTransfers.filter(({ room }) => isPage || (room !== null && room === selected?.id));
  const partners = [
    ...(isPage ? fileOffersIn.map(({ from }) => from) : []),
    ...transfers.flatMap(({ peer, room, acceptedBy = [] }) => (peer === room ? acceptedBy : [peer, ...acceptedBy])),
  ];
  return [...new Set(partners)].filter((id) => id !== UNKNOWN_PEER).slice(0, MAX_LISTED);
}

function peopleOnShow(state: AppState): string[] {
  const rooms = [...state.groups, ...state.boards];
  const viewedId = (getPageViewTarget(state) ?? state.rightPanel)?.id;
  const viewed = rooms.find(({ id }) => id === viewedId);
  const requests = [state.pendingGroupInvites, state.pendingBoardInvites, state.pendingGroupJoinRequests].flat();
  return [
    ...state.pendingIn,
    ...state.pendingOut,
    ...requests.map(({ from }) => from),
    ...state.searchResults.flatMap(({ id, group, board }) => (group || board ? [] : id)),
    ...authorsOnShow(state),
    ...partnersOnShow(state),
    // The sidebar shows who wrote last.
    ...rooms.flatMap(({ id }) => state.conversations[roomKey(id)]?.at(-1)?.from ?? []),
    viewed?.owner_id ?? "",
    ...(viewed?.members ?? []).slice(0, MAX_LISTED),
  ];
}

/**
 * The server names only the user's contacts by itself. Anybody else on show, such as a stranger who asks to become one
 * or a member of a group, would be a mere number. So the client asks who they are.
 */
export function createUnknownPeopleFeature({ store, send }: { store: Store; send: Send }) {
  const asked = new Set<string>();
  const turn = createDebouncer(askWhoTheyAre, PAUSE_MS);

  function askWhoTheyAre(): void {
    const state = store.get();
    if (!isSignedInAndConnected(state)) return;
    const isUnknown = (id: string) => id && state.profiles[id]?.display_name === undefined && !asked.has(id);
    const unknown = [...new Set(peopleOnShow(state).filter(isUnknown))];
    for (const id of unknown.slice(0, MAX_AT_ONCE)) {
      asked.add(id);
      send({ type: "profile_get", id });
    }
    if (unknown.length > MAX_AT_ONCE) turn.schedule();
  }

  return {
    installEventListeners(): void {
      store.subscribe(() => {
        // Answers may have been lost with the connection, which can be back before the next turn.
        if (!isSignedInAndConnected(store.get())) asked.clear();
        turn.scheduleOnce();
      });
      turn.schedule();
    },
  };
}
