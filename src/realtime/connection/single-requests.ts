import { traitsOf } from "../../core/model/frames/frame-traits";
import type { GatewayMessage, OutgoingFrame } from "../../core/model/frames/gateway-message";

const ANSWER_SUFFIX = /_result$/;

/** However often a button is clicked, its request is made once until the server has answered. */
export function createSingleRequests() {
  const awaiting = new Map<string, OutgoingFrame>();

  function sendOnce(frame: OutgoingFrame, send: () => boolean): boolean {
    const { once } = traitsOf(frame);
    if (!once) return send();
    const request = JSON.stringify(frame, ["type", ...once]);
    const isUnderWay = awaiting.has(request) || send();
    if (isUnderWay) awaiting.set(request, frame);
    return isUnderWay;
  }

  /**
   * An "error" does not name its request and may answer any of them. So it frees every button, rather than block one.
   */
  function noteAnswer({ type }: GatewayMessage): void {
    const answered = type.replace(ANSWER_SUFFIX, "");
    for (const [request, awaited] of awaiting) {
      const isAskedAgain = traitsOf(awaited).askedBy === type;
      if (type === "error" || awaited.type === answered || isAskedAgain) awaiting.delete(request);
    }
  }

  return { sendOnce, noteAnswer, forgetAll: (): void => awaiting.clear() };
}
