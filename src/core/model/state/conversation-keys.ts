import { asText, type UnknownRecord } from "../../readers";
import type { AppState } from "../app-state";
import { conversationKey, dmKey, roomKey } from "../chat-target";

/** The conversation that a page of history belongs to; empty when the frame names none. */
export function historyResultKey(frame: UnknownRecord): string {
  const room = asText(frame.room);
  if (room) return roomKey(room);
  const peer = asText(frame.peer);
  return peer && dmKey(peer);
}

/** The key of the selected chat, even while a page or a dialog covers it; empty without one. */
export function selectedConversationKey({ selected }: AppState): string {
  return selected ? conversationKey(selected) : "";
}
