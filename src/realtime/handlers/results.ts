import { asName } from "../../core/bounded-text";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asFlag, asText } from "../../core/readers";
import { closeRequests, type OpenRequest, takeBackAnswers } from "../../persistence/messages/requests";
import type { FrameHandler } from "./frame-handlers";

/** The texts of a result's reason codes. */
export type ReasonTexts = Readonly<Record<string, string>>;

/** Why the server refused. A code without a text here gives the fallback, or stands as it came. */
export function describeReason(frame: GatewayMessage, texts: ReasonTexts = {}, fallback?: string): string {
  const reason = asName(frame.reason);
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

/** The reasons that leave nothing to answer. With any other, the request is still open. */
const CLOSED_REASONS = new Set(["no_invite", "no_request", "not_found", "forbidden_or_not_found"]);

/** The result of an answer to a request. A refused answer is taken back. */
export function onAnswerResult(
  refusal: string,
  isMeant: (request: OpenRequest, frame: GatewayMessage) => boolean,
  accepted: FrameHandler,
  texts?: ReasonTexts,
): FrameHandler {
  const report = onResult(refusal, accepted, texts);
  return (frame, context) => {
    const isRefused = (request: OpenRequest) => isMeant(request, frame);
    const isClosed = CLOSED_REASONS.has(asText(frame.reason));
    if (!asFlag(frame.ok))
      context.patch((state) => {
        const reopened = takeBackAnswers(state, isRefused);
        return isClosed ? closeRequests(reopened, (request) => (isRefused(request) ? null : undefined)) : reopened;
      });
    report(frame, context);
  };
}

/** Sets the status "<label>: <id>", and nothing when the frame has no id in that field. */
export function reportId(label: string, field: "group_id" | "board_id"): FrameHandler {
  return (frame, { patch }) => {
    const id = asText(frame[field]);
    if (id) patch({ status: `${label}: ${id}` });
  };
}
