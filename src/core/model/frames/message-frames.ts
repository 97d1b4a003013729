import type { MessageRef } from "../message";

/** Where a message or a file goes: to a user, or into a group or board. */
export type Recipient = { to: string; room?: never } | { room: string; to?: never };

/** The chat that a request is about: the one with a user, or a group or board. */
export type ChatAddress = { peer: string; room?: never } | { room: string; peer?: never };

/** It carries no local id: acknowledgements are matched to messages by their order. */
type SendFrame = {
  type: "send";
  text: string;
  silent?: true;
  reply?: MessageRef;
  forward?: MessageRef;
} & Recipient;

type HistoryRequest = {
  type: "history";
  /** Asks for the oldest rows after this id. */
  since_id?: number | null;
  /** Asks for the newest rows before this id; 0 means the newest page. */
  before_id?: number;
  limit: number;
  preview?: true;
} & ChatAddress;

export type MessageFrame =
  | SendFrame
  | HistoryRequest
  | { type: "message_edit"; id: number; text: string }
  | { type: "message_delete"; id: number }
  | { type: "reaction_set"; id: number; emoji: string | null }
  | { type: "message_delivered_to_device"; peer: string; id: number }
  | { type: "message_read"; peer: string; up_to_id?: number }
  | { type: "message_read"; room: string; up_to_id: number }
  | { type: "chat_clear"; peer: string }
  | { type: "room_clear"; room: string };
