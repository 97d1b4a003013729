import { buildElement } from "../../../core/dom/build-element";

/** Long enough for a camera to wake up and find its exposure. */
const PICTURE_CHECK_MS = 1600;
const SAMPLE_SIDE_PX = 16;
const BLACK_MEAN_LEVEL = 8;
const BRIGHT_LEVEL = 18;
const TOLERATED_BRIGHT_PIXELS = 2;

export type PreviewIssue = "no_frame" | "ended" | "muted" | "black_frame";
export type OnPreviewIssue = (issue: PreviewIssue) => void;

/** Takes RGBA bytes. A covered sensor still has some noise and the odd hot pixel. */
export function isBlackPicture(pixels: Uint8ClampedArray): boolean {
  const levels = Array.from({ length: pixels.length / 4 }, (_, at) => Math.max(...pixels.subarray(at * 4, at * 4 + 3)));
  const mean = levels.reduce((sum, level) => sum + level, 0) / levels.length;
  return mean < BLACK_MEAN_LEVEL && levels.filter((level) => level > BRIGHT_LEVEL).length <= TOLERATED_BRIGHT_PIXELS;
}

function isBlackFrame(video: HTMLVideoElement): boolean {
  const context = buildElement("canvas", { width: SAMPLE_SIDE_PX, height: SAMPLE_SIDE_PX }).getContext("2d");
  if (!context) return false;
  try {
    context.drawImage(video, 0, 0, SAMPLE_SIDE_PX, SAMPLE_SIDE_PX);
    return isBlackPicture(context.getImageData(0, 0, SAMPLE_SIDE_PX, SAMPLE_SIDE_PX).data);
  } catch {
    // Browsers that resist fingerprinting refuse to read a canvas.
    return false;
  }
}

function findIssue(video: HTMLVideoElement, stream: MediaStream): PreviewIssue | null {
  const [track] = stream.getVideoTracks();
  if (!track) return "no_frame";
  if (track.readyState === "ended") return "ended";
  if (track.muted) return "muted";
  if (!video.videoWidth || !video.videoHeight) return "no_frame";
  return isBlackFrame(video) ? "black_frame" : null;
}

function watchPreviewIssues(video: HTMLVideoElement, stream: MediaStream, onIssue: OnPreviewIssue): void {
  let reported = false;

  function report(issue: PreviewIssue | null): void {
    // A view that has left the page says nothing about the camera.
    if (!issue || reported || !video.isConnected) return;
    reported = true;
    onIssue(issue);
  }

  for (const type of ["emptied", "stalled"]) video.addEventListener(type, () => report("no_frame"));
  setTimeout(() => report(findIssue(video, stream)), PICTURE_CHECK_MS);
}

/** The live camera picture. With `onIssue`, it also tells once when there is nothing to see. */
export function createSelfPreview(stream: MediaStream, onIssue?: OnPreviewIssue): HTMLElement {
  const video = buildElement("video", {
    class: "composer-video-self-preview-video",
    autoplay: true,
    playsinline: true,
  });
  video.muted = true;
  video.srcObject = stream;
  // A preview that does not start is noticed by the check of its picture.
  video.play().catch(() => {});
  if (onIssue) watchPreviewIssues(video, stream, onIssue);
  return buildElement("div", { class: "composer-video-self-preview", "aria-hidden": true }, [video]);
}
