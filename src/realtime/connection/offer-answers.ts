import type { GatewayMessage, OutgoingFrame } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";

/**
 * Names the file that a "file_offer_result" answers, where the server doesn't. That is certain only while one offer is
 * unanswered on the whole connection, whichever tab has made it. A wrong guess would send one file's bytes to the
 * receiver of another.
 */
export function createOfferAnswers() {
  const unanswered = new Set<string>();
  /** The files of the answers so far. An answer may come twice. */
  const knownFiles = new Set<string>();
  /** Answers that may have been meant for any of several offers. */
  let unclear = 0;

  function noteWritten(frame: OutgoingFrame): void {
    if (frame.type === "file_offer") unanswered.add(frame.local_id);
  }

  function withOffer(frame: GatewayMessage): GatewayMessage {
    const fileId = asText(frame.file_id);
    if (frame.type !== "file_offer_result" || knownFiles.has(fileId)) return frame;
    if (fileId) knownFiles.add(fileId);
    const [only = ""] = unanswered.size === 1 ? unanswered : [];
    const localId = asText(frame.local_id ?? frame.localId) || only;
    unanswered.delete(localId);
    if (!localId) unclear++;
    // After as many answers as offers, the next offer is the only one again.
    if (unclear >= unanswered.size) {
      unanswered.clear();
      unclear = 0;
    }
    return { ...frame, local_id: localId };
  }

  return { noteWritten, withOffer };
}
