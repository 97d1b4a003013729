import { refusalText } from "../../core/format/refusal-text";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { getAnyRoomName } from "../../core/model/state/account/rooms";
import { asFlag, asText } from "../../core/readers";
import type { FrameHandler } from "./frame-handlers";

/** The texts of a result's reason codes. */
export type ReasonTexts = Readonly<Record<string, string>>;

/** Why the server refused. A code without a text here gives the fallback, if there is one. */
export function describeReason(frame: GatewayMessage, texts: ReasonTexts = {}, fallback?: string): string {
  const reason = asText(frame.reason);
  return (Object.hasOwn(texts, reason) && texts[reason]) || fallback || refusalText(reason);
}

/** A result whose refusal only sets the status line: "<refusal>: <reason>". */
export function onResult(
  refusal: string,
  accepted: FrameHandler,
  texts?: ReasonTexts,
  fallback?: string,
): FrameHandler {
  return (frame, context) => {
    if (asFlag(frame.ok)) accepted(frame, context);
    else context.patch({ status: `${refusal}: ${describeReason(frame, texts, fallback)}` });
  };
}

/** Sets the status "<label>: <the room's name>", and nothing when the frame names no room in that field. */
export function reportRoom(label: string, field: "group_id" | "board_id"): FrameHandler {
  return (frame, { state, patch }) => {
    const id = asText(frame[field]);
    if (id) patch({ status: `${label}: ${getAnyRoomName(state, id)}` });
  };
}
