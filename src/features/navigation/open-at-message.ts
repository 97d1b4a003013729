/** Two ways of opening a chat at one of its messages: from a search hit, and from a notice that awaits an answer. */

import type { ActionPayload } from "../../core/model/action-payload";
import type { PageName } from "../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../core/model/chat-target";
import { CLOSED_CHAT_SEARCH } from "../../core/model/chat-view";
import { type ChatMessage, findSameMessage } from "../../core/model/message";
import { withDialog } from "../../core/model/state/dialogs";
import { getSelectedChatKey, selectedConversationKey } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { actionLocalId } from "../../persistence/messages/requests";

/**
 * The delay of a last attempt, which looks the line up afresh and so finds it even if it came in
 * after the first ones.
 */
const SEARCH_HIT_RETRY_MS = 160;
const ACTION_RETRY_MS = 120;

interface OpenAtMessageOptions {
  store: Store;
  selectTarget: (target: ChatTarget) => void;
  /**
   * Takes a position in the list of lines and not a message id, so it is valid only for the list
   * it was looked up in.
   */
  scrollToChatMsgIdx: (index: number) => void;
}

interface ActionRoutingOptions extends OpenAtMessageOptions {
  closeMobileSidebar: () => void;
  setPage: (page: PageName) => void;
}

type KnownAction = Exclude<ActionPayload, { kind: "unknown" }>;

/** Opening a chat draws it several times, and each of those scrolls; the step is repeated to come last. */
function repeatAfterOpening(step: () => void): void {
  // The microtask runs once the current code has finished, and the timer in a later task, so a
  // step must bear being run twice.
  queueMicrotask(step);
  setTimeout(step, 0);
}

/**
 * An empty query closes the search. Otherwise the search opens with the query, and the fields not
 * named here keep their values.
 */
function searchPreset(query: string) {
  if (!query) return CLOSED_CHAT_SEARCH;
  const { chatSearchResultsOpen, chatSearchDate, chatSearchFilter } = CLOSED_CHAT_SEARCH;
  return { chatSearchOpen: true, chatSearchQuery: query, chatSearchResultsOpen, chatSearchDate, chatSearchFilter };
}

export function createOpenChatFromSearchFeature({ store, selectTarget, scrollToChatMsgIdx }: OpenAtMessageOptions) {
  function openChatFromSearch(target: ChatTarget, query: string, msgIdx?: number): void {
    const key = conversationKey(target);
    // Remembers the message itself before the chat is opened, as the index fits only the present
    // list. Without an index nothing is scrolled to, and only the search is set.
    const hit = msgIdx === undefined ? undefined : store.get().conversations[key]?.[msgIdx];
    // Guards the delayed steps, since the user may have gone to another chat by then.
    const stillOpen = () => selectedConversationKey(store.get()) === key;

    /** The opening loads older messages, which move the hit to another index. */
    function showHit(): void {
      const { conversations, chatSearchHits } = store.get();
      const index = hit ? findSameMessage(conversations[key] ?? [], hit) : -1;
      if (index < 0 || !stillOpen()) return;
      // The counter and the arrows go on from here.
      store.set({ chatSearchPos: Math.max(0, chatSearchHits.indexOf(index)) });
      scrollToChatMsgIdx(index);
    }

    selectTarget(target);
    repeatAfterOpening(() => {
      // The search is set first, so that the position stored by showHit is not overwritten in the
      // same step.
      if (stillOpen()) store.set(searchPreset(query.trim()));
      showHit();
    });
    // Repeats only the scroll, and leaves a query alone that the user has changed in the meantime.
    setTimeout(showHit, SEARCH_HIT_RETRY_MS);
  }

  return { openChatFromSearch };
}

/**
 * A file offer with a room leads to that room, "grp-1" for instance to a group. Everything else
 * leads to the direct chat with the peer, or with the sender if the action names no peer.
 */
function chatOfAction(action: KnownAction): ChatTarget {
  if (action.kind === "file_offer" && action.room) {
    return { kind: action.room.startsWith("grp-") ? "group" : "board", id: action.room };
  }
  return { kind: "dm", id: "peer" in action ? action.peer : action.from };
}

/**
 * A file offer is known by its file id, other actions by the local id that is derived from the
 * action.
 */
function isLineOfAction({ attachment, localId }: ChatMessage, action: KnownAction): boolean {
  if (action.kind === "file_offer") return attachment?.kind === "file" && attachment.fileId === action.fileId;
  return localId === actionLocalId(action);
}

export function createActionModalRoutingFeature(options: ActionRoutingOptions) {
  const { store, closeMobileSidebar, setPage, selectTarget, scrollToChatMsgIdx } = options;

  // Looks through the chat that is selected at the time of the call. If the line is not there yet
  // nothing happens, and a later attempt can still find it.
  function scrollToAction(action: KnownAction): void {
    const lines = store.get().conversations[getSelectedChatKey(store.get())] ?? [];
    const index = lines.findIndex((line) => isLineOfAction(line, action));
    if (index >= 0) scrollToChatMsgIdx(index);
  }

  function openActionModal(payload: ActionPayload): void {
    closeMobileSidebar();
    // An unknown action names no chat to open, so it is shown as a dialog instead.
    if (payload.kind === "unknown") {
      store.set((state) => withDialog(state, { kind: "action", payload }));
      return;
    }
    // Needed even though entering a chat sets the page: selectTarget returns early for a chat that
    // is already selected, and would leave another page open over it.
    setPage("main");
    selectTarget(chatOfAction(payload));
    repeatAfterOpening(() => scrollToAction(payload));
    setTimeout(() => scrollToAction(payload), ACTION_RETRY_MS);
  }

  return { openActionModal };
}

export type OpenChatFromSearchFeature = ReturnType<typeof createOpenChatFromSearchFeature>;
export type ActionModalRoutingFeature = ReturnType<typeof createActionModalRoutingFeature>;
