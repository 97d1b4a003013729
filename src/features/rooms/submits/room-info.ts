/*
 * Saves a room's description and rules. The submit goes through sign-in, connection, ownership and
 * text length in that order, and a frame leaves only when no problem is left. The status then
 * shows either the problem or the progress text for the kind of room.
 */
import { requireConnected, requireSignedIn } from "../../../core/guards";
import type { RoomKind } from "../../../core/model/chat-target";
import type { OutgoingFrame, Send } from "../../../core/model/frames/gateway-message";
import { isRoomOwner, roomInfoMax } from "../../../core/model/state/account/rooms";
import type { Store } from "../../../core/store";

const PROGRESS = { group: "Сохраняем информацию чата…", board: "Сохраняем информацию доски…" };

export function findRoomInfoProblem(description: string, rules: string): string | null {
  // A text of exactly `roomInfoMax` passes. The description is checked first, so its message wins
  // when both are too long.
  if (description.length > roomInfoMax) return "Описание слишком длинное";
  return rules.length > roomInfoMax ? "Правила слишком длинные" : null;
}

function infoFrame(kind: RoomKind, roomId: string, description: string, rules: string): OutgoingFrame {
  // A cleared field travels as null, not as an empty string.
  const info = { description: description || null, rules: rules || null };
  return kind === "group"
    ? { type: "group_set_info", group_id: roomId, ...info }
    : { type: "board_set_info", board_id: roomId, ...info };
}

export function createRoomInfoSubmitFeature({ store, send }: { store: Store; send: Send }) {
  function saveRoomInfo(kind: RoomKind, roomId: string, description: string, rules: string): void {
    if (!roomId || !requireSignedIn(store) || !requireConnected(store)) return;
    const problem = isRoomOwner(store.get(), kind, roomId)
      ? findRoomInfoProblem(description, rules)
      : "Только владелец может менять описание";
    if (!problem) send(infoFrame(kind, roomId, description, rules));
    store.set({ status: problem ?? PROGRESS[kind] });
  }

  return { saveRoomInfo };
}
