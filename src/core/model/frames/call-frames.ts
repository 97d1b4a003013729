import type { ChatAddress } from "./message-frames";

export type CallFrame =
  | ({
      type: "call_create";
      mode: "audio" | "video";
      local_id: string;
    } & ChatAddress)
  | { type: "call_invite_ack"; call_id: string }
  | { type: "call_accept"; call_id: string }
  | { type: "call_reject"; call_id: string }
  | { type: "call_end"; call_id: string };
