/*
 * Types the client's requests about calls, and recognises the server's call messages by their
 * type.
 */
import type { ChatAddress } from "./message-frames";

export type CallFrame =
  | ({
      type: "call_create";
      mode: "audio" | "video";
      /**
       * There is no `call_id` to give yet; the other requests need one.
       */
      local_id: string;
    } & ChatAddress)
  | { type: "call_invite_ack"; call_id: string }
  | { type: "call_accept"; call_id: string }
  | { type: "call_reject"; call_id: string }
  | { type: "call_end"; call_id: string };

const CALL_MESSAGE_TYPES = ["call_create_result", "call_invite", "call_state"] as const;

/** Whether a frame from the server is about a call. */
export function isCallMessageType(type: string): type is (typeof CALL_MESSAGE_TYPES)[number] {
  // `includes` on this tuple would not accept a plain string.
  return CALL_MESSAGE_TYPES.some((known) => known === type);
}
