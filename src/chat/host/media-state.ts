// Follows what the pictures and players in the chat do: their real shapes, play states and sound.

import { setAttribute } from "../../core/dom/reconcile";
import { isSafari } from "../../core/platform/device/device-traits";
import { ensureVideoMutedDefault, handleDocumentVolumeChange } from "../media/video-sound";
import { queryAttachments } from "../scroll/drawn-lines";
import { dropVoiceAutoplayIntent } from "../voice/voice-playback";
import { applyMediaAspectRatio } from "./measured-shape";

const FIRST_FRAME_SECONDS = 0.001;
const PREVIEW_MEDIA = "img.chat-file-img, video.chat-file-video";

/**
 * The previews that have the shape of their picture or player. A redrawn line takes over the picture of the old one,
 * and its preview needs the shape and the marks again.
 */
const measured = new WeakSet<Element>();

function sizeOf(media: Element): [width: number, height: number] {
  if (media instanceof HTMLVideoElement) return [media.videoWidth, media.videoHeight];
  return media instanceof HTMLImageElement && media.complete ? [media.naturalWidth, media.naturalHeight] : [0, 0];
}

function measure(media: Element): boolean {
  const [width, height] = sizeOf(media);
  const preview = media.parentElement;
  if (width === 0 || !preview || measured.has(preview)) return false;
  measured.add(preview);
  const duration = media instanceof HTMLVideoElement ? media.duration : undefined;
  return applyMediaAspectRatio(media, width / Math.max(1, height), { duration });
}

function showPlayState(video: HTMLVideoElement): void {
  const button = video.closest(".chat-file-preview-video");
  if (button) setAttribute(button, "data-video-state", video.paused ? "paused" : "playing");
}

/**
 * Safari shows nothing of a video that has neither played nor been moved. A move would hide its poster, and the chat's
 * videos get theirs a little later.
 */
function showFirstFrame(video: HTMLVideoElement): void {
  const hasPoster = video.poster || video.matches(PREVIEW_MEDIA);
  if (isSafari() && video.paused && !hasPoster) video.currentTime = FIRST_FRAME_SECONDS;
}

/** One sound at a time, anywhere on the page. A camera's live picture makes none, and would freeze. */
function handleExclusiveMediaPlay(playing: HTMLMediaElement): void {
  dropVoiceAutoplayIntent();
  for (const media of document.querySelectorAll<HTMLMediaElement>("audio, video")) {
    if (media !== playing && !media.paused && !media.srcObject) media.pause();
  }
}

/** For media that had loaded before anybody listened. Answers whether a shape changed. */
export function syncExistingMediaState(host: Element): boolean {
  let changed = false;
  for (const media of queryAttachments(host, PREVIEW_MEDIA)) {
    if (media instanceof HTMLVideoElement) {
      ensureVideoMutedDefault(media);
      showPlayState(media);
    }
    changed = measure(media) || changed;
  }
  return changed;
}

/** Media events do not bubble, so they are caught on their way down. */
function capture<Target>(root: Node, types: string[], kind: new () => Target, handle: (target: Target) => void): void {
  for (const type of types) root.addEventListener(type, ({ target }) => target instanceof kind && handle(target), true);
}

export function installMediaListeners(host: HTMLElement, onResize: () => void): void {
  function handlePreviewLoad(media: Element): void {
    if (media.matches(PREVIEW_MEDIA) && measure(media)) onResize();
  }

  capture(host, ["load", "loadedmetadata"], HTMLElement, handlePreviewLoad);
  capture(host, ["loadedmetadata"], HTMLAudioElement, onResize);
  capture(host, ["play", "pause"], HTMLVideoElement, showPlayState);
  capture(document, ["play", "loadedmetadata"], HTMLVideoElement, ensureVideoMutedDefault);
  capture(document, ["loadedmetadata"], HTMLVideoElement, showFirstFrame);
  capture(document, ["volumechange"], HTMLVideoElement, handleDocumentVolumeChange);
  capture(document, ["play"], HTMLMediaElement, handleExclusiveMediaPlay);
}
