/*
 * Keeps one quality record for a meeting and hands a fresh copy to the callback whenever an event
 * or an answer changes it. Events carry some fields directly, while the participant count has to
 * be asked for. Both routes end in the same merge, which falls silent once the watch is stopped.
 */
import { asNumber, asOneOf } from "../../../core/readers";
import { type CallQuality, callQualityLabel, defaultCallQuality } from "./call-quality";
import type { Meeting } from "./meeting-api";

const asBooleanOrNull = (value: unknown) => asOneOf(value, [true, false]);

/** Follows the meeting's events and reports each change of its quality. Answers the function that stops it. */
export function watchCallQuality(meeting: Meeting, report: (quality: CallQuality) => void): () => void {
  let quality: CallQuality = defaultCallQuality;
  let watching = true;

  function change(fields: Partial<CallQuality>): void {
    // Questions to the API may still be open when the watch stops; their answers end here.
    if (!watching) return;
    const level = fields.level ?? quality.level;
    // Fields that an event does not name keep their value, so a new participant count leaves
    // "failed" standing. The label is set last and always matches the level.
    quality = { ...quality, ...fields, label: callQualityLabel(level), updatedAt: Date.now() };
    report(quality);
  }

  async function refreshParticipants(): Promise<void> {
    const participants = await meeting.countParticipants();
    // A count that the API would not give leaves the last known one in place.
    if (participants !== null) change({ participants });
  }

  function onJoined(): void {
    change({ level: "good", detail: "конференция подключена" });
    void refreshParticipants();
    void meeting.isP2pActive().then((answer) => change({ p2p: asBooleanOrNull(answer) }));
  }

  // Reported before this function returns, so the callback must be ready to run at once.
  change({ level: "connecting", detail: "Jitsi подключается" });
  const stopListening = meeting.listen({
    videoConferenceJoined: onJoined,
    participantJoined: refreshParticipants,
    participantLeft: refreshParticipants,
    p2pStatusChanged: ({ isP2p }) => change({ p2p: asBooleanOrNull(isP2p) }),
    videoQualityChanged: ({ videoQuality }) => change({ videoQuality: asNumber(videoQuality) }),
    suspendDetected: () => change({ level: "unstable", detail: "браузер приостанавливал звонок" }),
    errorOccurred: () => change({ level: "unstable", detail: "Jitsi сообщил об ошибке" }),
    peerConnectionFailure: () => change({ level: "failed", detail: "сбой PeerConnection" }),
  });

  return () => {
    watching = false;
    stopListening();
  };
}
