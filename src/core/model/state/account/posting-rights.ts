import type { AppState } from "../../app-state";
import type { ChatTarget } from "../../chat-target";
import { findRoom } from "./rooms";

export const OWNER_POSTS_ONLY = "На доске писать может только владелец";
export const POSTING_BANNED = "Вам запрещено писать в чате";

/** Why the user may not write in this room, or null. While its owner is unknown, the server decides. */
export function getPostingRefusal(state: AppState, { kind, id }: ChatTarget): string | null {
  if (kind === "dm") return null;
  const room = findRoom(state, kind, id);
  if (!room?.owner_id || !state.selfId || room.owner_id === state.selfId) return null;
  if (kind === "board") return OWNER_POSTS_ONLY;
  return room.post_banned?.includes(state.selfId) ? POSTING_BANNED : null;
}
