/*
 * Recognises clicks on voice placeholders, inline videos and file openers, and claims them ahead
 * of other click handling. The search for a match only returns a function; the event is stopped
 * before that function runs.
 */
import { closestToTarget } from "../../core/dom/event-target";
import { stopEventImmediate } from "../../core/dom/stop-event";

export interface MediaClickActions {
  handleVoicePlaceholderClick: (button: HTMLElement, voice: HTMLElement) => void;
  handleMediaToggleClick: (button: HTMLElement, video: HTMLVideoElement) => void;
  handleOpenFileViewerClick: (button: HTMLElement) => void;
}

function findMediaAction(event: MouseEvent, actions: MediaClickActions): (() => void) | null {
  const play = closestToTarget(event, "button.chat-voice-play");
  const voice = play?.closest<HTMLElement>(".chat-voice.chat-voice-placeholder");
  // A play button outside a placeholder, or in one without a file id, is not claimed as a voice
  // click.
  if (play && voice?.dataset.fileId) return () => actions.handleVoicePlaceholderClick(play, voice);

  const preview = closestToTarget(event, "[data-action='media-toggle']")?.closest<HTMLElement>(".chat-file-preview");
  const video = preview?.querySelector<HTMLVideoElement>("video.chat-file-video");
  // The handler gets the surrounding preview as its button, not the element hit, so the message
  // index and the video state are kept on the preview.
  if (preview && video) return () => actions.handleMediaToggleClick(preview, video);

  const opener = closestToTarget(event, "button[data-action='open-file-viewer']");
  // An opener with neither a URL nor a file id is left unclaimed, and the click goes on to the
  // next handler.
  return opener?.dataset.url || opener?.dataset.fileId ? () => actions.handleOpenFileViewerClick(opener) : null;
}

/** Answers whether the click was one on a voice note, a video or a picture. */
export function claimMediaClick(event: MouseEvent, actions: MediaClickActions): boolean {
  const act = findMediaAction(event, actions);
  if (!act) return false;
  // Immediate stopping also holds back later listeners on the same element, which a plain stop of
  // propagation would let run.
  stopEventImmediate(event);
  act();
  return true;
}
