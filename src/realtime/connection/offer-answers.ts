import type { GatewayMessage, OutgoingFrame } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";

/**
 * Names the file that a "file_offer_result" answers, where the server doesn't. That is certain only while one offer is
 * unanswered on the whole connection, whichever tab has made it. A wrong guess would send one file's bytes to the
 * receiver of another.
 */
export function createOfferAnswers() {
  const unanswered = new Set<string>();

  function noteWritten(frame: OutgoingFrame): void {
    if (frame.type === "file_offer") unanswered.add(frame.local_id);
  }

  function withOffer(frame: GatewayMessage): GatewayMessage {
    if (frame.type !== "file_offer_result") return frame;
    const [only = ""] = unanswered.size === 1 ? unanswered : [];
    const localId = asText(frame.local_id ?? frame.localId) || only;
    unanswered.delete(localId);
    return { ...frame, local_id: localId };
  }

  return { noteWritten, withOffer };
}
