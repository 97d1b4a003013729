// What the preview passes read from the drawn chat, and the little that they change in it.

import { getCachedMediaAspectRatio } from "../../chat/media/aspect-cache";
import { renderMediaPlaceholder } from "../../chat/media/media-placeholder";
import { queryAttachments } from "../../chat/scroll/drawn-lines";
import type { MediaKind } from "../../core/format/files/file-kind";
import type { FileMeta } from "../../core/model/files";
import { asInteger, asOneOf, asPositiveInteger } from "../../core/readers";
import { toFileMeta } from "../transfers/known-file";

const PREVIEWS = 'button.chat-file-preview[data-file-id], [data-file-kind="audio"][data-file-id]';
const IMAGE = "img.chat-file-img";
const VIDEO = "video.chat-file-video";
const EMPTY_CLASS = "chat-file-preview-empty";

export interface DrawnPreview extends FileMeta {
  element: HTMLElement;
  fileId: string;
  kind: MediaKind;
  msgIdx: number | null;
  /** In the visible part of the chat, or close to it. */
  inBand: boolean;
  empty: boolean;
  failure: "image_decode_failed" | "video_preview_failed" | null;
}

function failureOf(element: HTMLElement): DrawnPreview["failure"] {
  const image = element.querySelector<HTMLImageElement>(IMAGE);
  // An image that has no address yet also calls itself complete.
  if (image?.src && image.complete && image.naturalWidth === 0) return "image_decode_failed";
  return element.querySelector<HTMLVideoElement>(VIDEO)?.error ? "video_preview_failed" : null;
}

function readPreview(element: HTMLElement, inBand: boolean): DrawnPreview {
  const { fileId = "", fileKind, name, size, mime, msgIdx } = element.dataset;
  const kind = asOneOf(fileKind, ["video", "audio"]) ?? "image";
  return {
    ...toFileMeta({ name: name || (kind === "audio" ? "Аудио" : ""), size: asPositiveInteger(size) ?? 0, mime }),
    element,
    fileId,
    kind,
    msgIdx: asInteger(msgIdx),
    inBand,
    empty: element.classList.contains(EMPTY_CLASS),
    failure: failureOf(element),
  };
}

/** Only reads, so that the layout is computed once. */
export function readDrawnPreviews(chatHost: HTMLElement, overscanPx: number): DrawnPreview[] {
  const elements = queryAttachments(chatHost, PREVIEWS);
  if (elements.length === 0) return [];
  const area = chatHost.getBoundingClientRect();
  return elements.map((element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return readPreview(element, bottom >= area.top - overscanPx && top <= area.bottom + overscanPx);
  });
}

/** Stops a video that has been scrolled away, and gives a preview without a shape the one remembered for it. */
export function tidyPreview({ element, fileId, kind, inBand }: DrawnPreview): void {
  const video = inBand ? null : element.querySelector<HTMLVideoElement>(VIDEO);
  if (video && !video.paused) video.pause();
  if (kind === "audio" || element.dataset.mediaFixed === "1" || element.style.aspectRatio) return;
  const ratio = getCachedMediaAspectRatio(fileId);
  if (ratio) element.style.aspectRatio = String(ratio);
}

export function addPreviewPlaceholder({ element, kind, ...file }: DrawnPreview): void {
  element.classList.add(EMPTY_CLASS);
  for (const media of element.querySelectorAll(`${IMAGE}, ${VIDEO}`)) media.remove();
  if (element.querySelector(".chat-file-placeholder")) return;
  element.prepend(renderMediaPlaceholder(file, kind));
}
