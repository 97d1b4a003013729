import type { FrameOf, GatewayMessage, OutgoingFrame } from "../../../src/core/model/frames/gateway-message";
import type { Database, Session, User } from "../data/records";
import type { Client, Hub } from "./hub";

export type FrameType = OutgoingFrame["type"];

type FieldOf<Frame> = Frame extends unknown ? keyof Frame : never;

/** A frame as it arrives: the client's types give the names of its fields, and nothing vouches for their values. */
export type Untrusted<Type extends FrameType> = { [Field in FieldOf<FrameOf<Type>>]?: unknown };

export interface GuestRequest {
  hub: Hub;
  db: Database;
  client: Client;
  reply: (frame: GatewayMessage) => void;
}

export interface Request extends GuestRequest {
  user: User;
  session: Session;
  /** Answer with the request's `_result` frame. */
  accept: (fields?: object) => void;
  refuse: (reason: string) => void;
}

export type Handlers<Type extends FrameType = FrameType, Context = Request> = {
  [Key in Type]: (frame: Untrusted<Key>, request: Context) => void | Promise<void>;
};

/** A result repeats these fields of its request, so that the client can tell what it answers. */
const ECHOED_FIELDS = ["group_id", "board_id", "member_id", "peer", "to", "local_id"];

export function resultOf(frame: GatewayMessage, fields: object): GatewayMessage {
  const echoed = Object.fromEntries(ECHOED_FIELDS.map((field) => [field, frame[field]]));
  return { type: `${frame.type}_result`, ...echoed, ...fields };
}
