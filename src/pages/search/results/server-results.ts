import type { ChatTarget } from "../../../core/model/chat-target";
import type { UserSearchResult } from "../../../core/model/directory";
import { findRoom } from "../../../core/model/state/account/rooms";
import type { SearchPageOptions } from "../search-options";
import type { SearchState } from "../search-state";

/** What stands between the user and a chat that the server found. */
type Obstacle = "stranger" | "pendingIn" | "pendingOut" | "closedGroup" | "openBoard";

export interface ServerResultClass {
  result: UserSearchResult;
  key: string;
  target: ChatTarget;
  canOpen: boolean;
  pendingIn: boolean;
  pendingOut: boolean;
  obstacle: Obstacle | null;
}

/** What can be done about each obstacle, for one row or for all the selected ones. `primary` leads past it. */
export const SERVER_REQUESTS = [
  { obstacle: "stranger", label: "Запросить контакт", action: "onAuthRequest", primary: true },
  { obstacle: "pendingIn", label: "Принять", action: "onAuthAccept", primary: true },
  { obstacle: "pendingIn", label: "Отклонить", action: "onAuthDecline", primary: false },
  { obstacle: "pendingOut", label: "Отменить запрос", action: "onAuthCancel", primary: false },
  { obstacle: "closedGroup", label: "Запросить вступление", action: "onGroupJoin", primary: true },
  { obstacle: "openBoard", label: "Вступить", action: "onBoardJoin", primary: true },
] as const satisfies readonly {
  obstacle: Obstacle;
  label: string;
  action: keyof SearchPageOptions;
  primary: boolean;
}[];

function serverResultTarget({ id, board, group }: UserSearchResult): ChatTarget {
  if (board) return { kind: "board", id };
  return { kind: group ? "group" : "dm", id };
}

function obstacleOf({ target, canOpen, pendingIn, pendingOut }: Omit<ServerResultClass, "obstacle">): Obstacle | null {
  if (target.kind === "group") return canOpen ? null : "closedGroup";
  if (target.kind === "board") return canOpen ? null : "openBoard";
  if (pendingIn) return "pendingIn";
  if (pendingOut) return "pendingOut";
  return canOpen ? null : "stranger";
}

function serverResultKey({ kind, id }: ChatTarget): string {
  return `${kind}:${id}`;
}

export function createServerClassifier() {
  const wasListed = new WeakMap<UserSearchResult, boolean>();

  /** The server's word holds until the contact list changes its mind about the user: that is the later news. */
  function isFriend({ friends }: SearchState, result: UserSearchResult): boolean {
    const isListed = friends.some(({ id }) => id === result.id);
    if (!wasListed.has(result)) wasListed.set(result, isListed);
    return wasListed.get(result) === isListed ? (result.friend ?? isListed) : isListed;
  }

  return function classifyServerSearchResult(state: SearchState, result: UserSearchResult): ServerResultClass {
    const target = serverResultTarget(result);
    const { kind, id } = target;
    const canOpen = kind === "dm" ? isFriend(state, result) : findRoom(state, kind, id) !== undefined;
    const pendingIn = state.pendingIn.includes(id);
    const pendingOut = state.pendingOut.includes(id);
    const hit = { result, key: serverResultKey(target), target, canOpen, pendingIn, pendingOut };
    // Users look for themselves too, to see what others find.
    return { ...hit, obstacle: id === state.selfId ? null : obstacleOf(hit) };
  };
}
