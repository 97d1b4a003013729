/*
 * Turns a creation page's draft into a single create frame and then waits for the room to appear.
 * The draft is tidied, checked for problems and joined with the resolved members before it is
 * sent; any problem is written to the page's message field and stops the submit. After a
 * successful send, a watch on the store closes the page once the new room is listed. Groups and
 * boards share the whole path and differ by kind, which also selects texts, page and message
 * field.
 */
import { normalizeHandle, normalizeLineBreaks } from "../../../core/format/input/form-text";
import { NO_CONNECTION, requireConnected, requireSignedIn } from "../../../core/guards";
import type { RoomDraft } from "../../../core/model/app-actions";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { OutgoingFrame, Send } from "../../../core/model/frames/gateway-message";
import { getRooms } from "../../../core/model/state/account/rooms";
import type { Store } from "../../../core/store";
import { type CreatePage, describeUnresolved, type MembersChips } from "./member-tokens";
import { findRoomInfoProblem } from "./room-info";

const TEXTS = {
  group: { noName: "Введите название чата", progress: "Создание чата…", done: "Чат создан" },
  board: { noName: "Введите название доски", progress: "Создание доски…", done: "Доска создана" },
};

interface RoomCreateOptions {
  store: Store;
  send: Send;
  membersChips: MembersChips;
  showRoomList: (kind: RoomKind, id: string) => void;
}

/**
 * Gives groupCreateMessage or boardCreateMessage. The const assertion keeps the literal type,
 * without which the result could not serve as a checked key of the state.
 */
const messageField = (kind: RoomKind) => `${kind}CreateMessage` as const;

/**
 * The handle stays as typed, because findDraftProblem has to tell an empty one from an invalid
 * one.
 */
function normalizeDraft(draft: RoomDraft): RoomDraft {
  return {
    ...draft,
    name: draft.name.trim(),
    description: normalizeLineBreaks(draft.description),
    rules: normalizeLineBreaks(draft.rules),
  };
}

/**
 * Returns the first problem, or null for a draft that can be sent. A missing name outranks the
 * description and rules, and the handle comes last.
 */
function findDraftProblem(kind: RoomKind, { name, handle, description, rules }: RoomDraft): string | null {
  if (!name) return TEXTS[kind].noName;
  // An empty handle is allowed. It is bad only if something was typed and normalizeHandle makes
  // nothing of it.
  const isBadHandle = handle !== "" && !normalizeHandle(handle);
  return findRoomInfoProblem(description, rules) ?? (isBadHandle ? "Некорректный хэндл (пример: @news)" : null);
}

/**
 * Optional fields are left out rather than sent empty: spreading "" or undefined adds no key, so a
 * draft with just a name yields only type and name.
 */
function createFrame(kind: RoomKind, draft: RoomDraft, members?: string[]): OutgoingFrame {
  const { name, description, rules } = draft;
  const handle = normalizeHandle(draft.handle);
  return {
    type: `${kind}_create`,
    name,
    ...(handle && { handle }),
    ...(members && { members }),
    ...(description && { description }),
    ...(rules && { rules }),
  };
}

/** Creates a group or a board from what was typed into its creation page. The server's result closes the page. */
export function createRoomCreateSubmitFeature({ store, send, membersChips, showRoomList }: RoomCreateOptions) {
  function warn(kind: RoomKind, message: string): void {
    store.set({ [messageField(kind)]: message });
  }

  function resolveMembers(page: CreatePage) {
    // Text still in the entry has to be committed before the tokens are read, or a member typed
    // last would be missed.
    membersChips.consumeCreateMembersEntry(page, true);
    const tokens = membersChips.getCreateMembersTokens(page);
    // Null means that no members were entered, which is no failure: the room is then created
    // without a members field.
    return tokens.length ? membersChips.resolveCreateMembersTokensForSubmit(page, tokens) : null;
  }

  function sendWithMembers(kind: RoomKind, draft: RoomDraft): void {
    const page = `${kind}_create` as const;
    const resolution = resolveMembers(page);
    // On failure nothing is sent and the page keeps its input. Only for pending lookups are the
    // outstanding ones also drained; the user submits again afterwards.
    if (resolution?.ok === false) {
      warn(kind, describeUnresolved(resolution));
      if (resolution.reason === "pending") membersChips.drainCreateMembersLookups(page);
      return;
    }
    if (send(createFrame(kind, draft, resolution?.members))) closePageOnceListed(kind, draft.name);
    store.set({ status: TEXTS[kind].progress, [messageField(kind)]: "", creatingRoom: kind });
  }

  /** The answer can be lost with the connection. The new room is then among those that the next sign-in lists. */
  function closePageOnceListed(kind: RoomKind, name: string): void {
    const page = `${kind}_create` as const;
    const { selfId } = store.get();
    // Taken before the wait so that a namesake is not mistaken for the new room: with a «Дача» of
    // id r1 already owned, creating another «Дача» waits for an id other than r1.
    const earlierIds = getRooms(store.get(), kind).map(({ id }) => id);
    const findListed = (state: AppState) =>
      getRooms(state, kind).find(
        (room) => room.name === name && room.owner_id === selfId && !earlierIds.includes(room.id),
      );
    // Leaving the page also fulfils the condition, so the watch does not linger and act on a later
    // visit.
    store.once(
      (state) => state.page !== page || findListed(state) !== undefined,
      () => {
        const room = findListed(store.get());
        // The callback runs for either outcome. If the user has left the page, it must not pull
        // them back to the main one.
        if (store.get().page !== page || !room) return;
        store.set({ page: "main", status: `${TEXTS[kind].done}: ${name}` });
        showRoomList(kind, room.id);
      },
    );
  }

  // Connection comes before the draft's own problems, so offline the user sees NO_CONNECTION even
  // with an empty name.
  function createRoom(kind: RoomKind, typed: RoomDraft): void {
    if (!requireSignedIn(store)) return;
    const draft = normalizeDraft(typed);
    const problem = requireConnected(store) ? findDraftProblem(kind, draft) : NO_CONNECTION;
    if (problem) warn(kind, problem);
    else sendWithMembers(kind, draft);
  }

  return {
    createGroup: (draft: RoomDraft) => createRoom("group", draft),
    createBoard: (draft: RoomDraft) => createRoom("board", draft),
  };
}

export type RoomCreateSubmitFeature = ReturnType<typeof createRoomCreateSubmitFeature>;
