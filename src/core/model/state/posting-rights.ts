import type { AppState } from "../app-state";
import type { ChatTarget } from "../chat-target";

/** Why the user may not write in this room, or null. While its owner is unknown, the server decides. */
export function getPostingRefusal(state: AppState, { kind, id }: ChatTarget): string | null {
  if (kind === "dm") return null;
  const group = state.groups.find((room) => room.id === id);
  const owner = (kind === "group" ? group : state.boards.find((room) => room.id === id))?.owner_id;
  if (!owner || !state.selfId || owner === state.selfId) return null;
  if (kind === "board") return "На доске писать может только владелец";
  return group?.post_banned?.includes(state.selfId) ? "Вам запрещено писать в чате" : null;
}
