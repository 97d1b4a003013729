/** A video is silent until the user, or the code that plays it for the user, says otherwise. */
export function ensureVideoMutedDefault(video: HTMLVideoElement): void {
  if (video.dataset.allowAudio === "1" || video.dataset.userUnmuted === "1") return;
  if (!video.muted) video.muted = true;
  if (!video.defaultMuted) video.defaultMuted = true;
}

/** Sound that the user has turned on is left on from then on. */
export function handleDocumentVolumeChange(video: HTMLVideoElement): void {
  if (video.dataset.allowAudio !== "1" && !video.muted && video.volume > 0) video.dataset.userUnmuted = "1";
}
