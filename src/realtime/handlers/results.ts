import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asFlag, asText } from "../../core/readers";
import type { FrameHandler } from "./frame-handlers";

/** The texts of a result's reason codes. */
export type ReasonTexts = Readonly<Record<string, string>>;

/** Why the server refused. A code without a text here gives the fallback, or stands as it came. */
export function describeReason(frame: GatewayMessage, texts: ReasonTexts = {}, fallback?: string): string {
  const reason = asText(frame.reason);
  return (Object.hasOwn(texts, reason) && texts[reason]) || fallback || reason || "ошибка";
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

/** Sets the status "<label>: <id>", and nothing when the frame has no id in that field. */
export function reportId(label: string, field: "group_id" | "board_id"): FrameHandler {
  return (frame, { patch }) => {
    const id = asText(frame[field]);
    if (id) patch({ status: `${label}: ${id}` });
  };
}
