import type { RoomRecord } from "../core/model/state/account/rooms";
import { SELF_ID } from "./messages";

/** A group or a board that the signed-in user owns. */
export function room(id: string, overrides: Partial<RoomRecord> = {}): RoomRecord {
  return { id, name: "Дача", owner_id: SELF_ID, handle: null, description: null, rules: null, ...overrides };
}
