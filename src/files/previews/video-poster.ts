import { sleep } from "../../core/async/sleep";
import { buildElement } from "../../core/dom/build-element";
import { givesOutNoise, isBlankCanvas } from "../../core/platform/drawing-noise";
import { createObjectUrl, releaseObjectUrl } from "../../core/platform/object-urls";

export const POSTER_TYPE = "image/jpeg";
const POSTER_QUALITY = 0.82;
const POSTER_MAX_SIDE_PX = 512;
const WAIT_MS = 2800;
const FRAME_CHECK_MS = 40;
/** The very first frame is often black. */
const SEEK_SHARE = 0.12;
const MAX_SEEK_SECONDS = 1;

/** Answers whether the event came, rather than a failure or the end of the wait. */
function reaches(video: HTMLVideoElement, event: string): Promise<boolean> {
  const listening = new AbortController();
  return new Promise<boolean>((resolve) => {
    for (const name of [event, "error", "abort"]) {
      video.addEventListener(name, () => resolve(name === event), { signal: listening.signal });
    }
    setTimeout(() => resolve(false), WAIT_MS);
  }).finally(() => listening.abort());
}

async function loadFrame(video: HTMLVideoElement): Promise<boolean> {
  if (video.readyState < video.HAVE_METADATA && !(await reaches(video, "loadedmetadata"))) return false;
  if (Number.isFinite(video.duration) && video.duration > 0) {
    video.currentTime = Math.min(MAX_SEEK_SECONDS, video.duration * SEEK_SHARE);
    await reaches(video, "seeked");
  }
  if (video.readyState < video.HAVE_CURRENT_DATA) await reaches(video, "loadeddata");
  return video.videoWidth > 0 && video.videoHeight > 0;
}

/** Answers whether there was a frame. Safari tells of the end of a seek before it has one, and then draws nothing. */
async function drawOnceReady(context: CanvasRenderingContext2D, video: HTMLVideoElement): Promise<boolean> {
  const { width, height } = context.canvas;
  for (let waitedMs = 0; waitedMs < WAIT_MS; waitedMs += FRAME_CHECK_MS) {
    context.drawImage(video, 0, 0, width, height);
    if (!isBlankCanvas(context)) return true;
    await sleep(FRAME_CHECK_MS);
  }
  return false;
}

async function drawFrame(video: HTMLVideoElement) {
  const { videoWidth: mediaW, videoHeight: mediaH } = video;
  const scale = Math.min(1, POSTER_MAX_SIDE_PX / Math.max(mediaW, mediaH));
  const w = Math.max(1, Math.round(mediaW * scale));
  const h = Math.max(1, Math.round(mediaH * scale));
  const canvas = buildElement("canvas", { width: w, height: h });
  const context = canvas.getContext("2d");
  if (!context || givesOutNoise() || !(await drawOnceReady(context, video))) return null;
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, POSTER_TYPE, POSTER_QUALITY));
  return blob && { blob, w, h, mediaW, mediaH };
}

/** A still from near the beginning of a video; null when the browser cannot play or draw it. */
export async function captureVideoPoster(bytes: Blob) {
  const url = createObjectUrl(bytes);
  const video = buildElement("video", { preload: "metadata", muted: "", playsinline: "", src: url });
  video.muted = true;
  try {
    return (await loadFrame(video)) ? await drawFrame(video) : null;
  } catch {
    return null;
  } finally {
    video.pause();
    video.removeAttribute("src");
    video.load();
    releaseObjectUrl(url);
  }
}
