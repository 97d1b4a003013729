import type { AccountFrame } from "./account-frames";
import type { CallFrame } from "./call-frames";
import type { ContactFrame } from "./contact-frames";
import type { FileFrame } from "./file-frames";
import type { MessageFrame } from "./message-frames";
import type { RoomFrame } from "./room-frames";

/** A frame from the server. Only its type is known; the other fields go through the readers. */
export type GatewayMessage = { type: string } & Record<string, unknown>;

/** Everything that the client may put on the connection. */
export type OutgoingFrame = AccountFrame | CallFrame | ContactFrame | FileFrame | MessageFrame | RoomFrame;

/** The outgoing frame with the given type, such as `FrameOf<"history">`. */
export type FrameOf<Type extends OutgoingFrame["type"]> = Extract<OutgoingFrame, { type: Type }>;

/** Says which outgoing message a "send" frame carries. It travels between tabs, but never to the server. */
export interface SendTag {
  localId: string;
  chatKey: string;
}

/** Answers whether the frame was written to the socket or handed to the tab that owns it. */
export type Send = (frame: OutgoingFrame, tag?: SendTag) => boolean;
