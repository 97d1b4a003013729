/*
 * Applies a measured ratio to a preview button, stores it in the caches for local and server
 * files, and marks the surrounding bubble as a sticker or a round video. The ratio that was
 * settled on, not the raw measurement, feeds all three steps. Buttons with a fixed shape are left
 * out entirely.
 */
import { setAttribute } from "../../core/dom/reconcile";
import {
  clampMediaAspectRatio,
  setCachedLocalMediaAspectRatio,
  setCachedMediaAspectRatio,
} from "../media/aspect-cache";
import { isNearSquare, isStickerCandidate } from "../media/media-shape";

const RATIO_TOLERANCE = 0.0001;
const MAX_ROUND_VIDEO_BYTES = 25_000_000;
const MAX_ROUND_VIDEO_SECONDS = 75;

/** Reads an `aspect-ratio` value: "1.5" or "3 / 2". */
function parseAspectRatio(text: string): number | null {
  // "3 / 2" gives 1.5, and "1.5" gets the default height of 1. Text such as "auto" becomes NaN,
  // fails the comparison and gives null.
  const [width = 0, height = 1, ...rest] = text.split("/").map(Number);
  return width > 0 && height > 0 && rest.length === 0 ? clampMediaAspectRatio(width / height) : null;
}

function setMark(bubble: Element, name: string, marked: boolean): boolean {
  const changed = bubble.hasAttribute(name) !== marked;
  setAttribute(bubble, name, marked ? "1" : null);
  return changed;
}

function markBubble(button: HTMLElement, ratio: number, durationSeconds: number): boolean {
  const bubble = button.closest(".msg:not(.msg-album)");
  if (!bubble) return false;
  const { fileKind, caption = "", name = "", mime = null } = button.dataset;
  const size = Number(button.dataset.size);
  const bare = caption.trim() === "";
  // A duration that is not known yet is NaN and counts as short. A missing size is NaN too, but it
  // fails the size check below, so such a video is not round.
  const isShort = !Number.isFinite(durationSeconds) || durationSeconds <= MAX_ROUND_VIDEO_SECONDS;
  const isSticker = isStickerCandidate({ isImage: fileKind === "image", name, size, mime }, ratio);
  const isRound = fileKind === "video" && isNearSquare(ratio) && size > 0 && size <= MAX_ROUND_VIDEO_BYTES && isShort;
  const stickerChanged = setMark(bubble, "data-msg-sticker", bare && isSticker);
  // The sticker mark is written before this line, so the short-circuit cannot skip either write.
  return setMark(bubble, "data-msg-round-video", bare && isRound) || stickerChanged;
}

/** Gives a preview the shape that its picture or video turned out to have. Answers whether the page changed. */
export function applyMediaAspectRatio(media: Element, ratio: number, { duration = Number.NaN } = {}): boolean {
  const button = media.closest<HTMLElement>("button.chat-file-preview:not([data-media-fixed])");
  if (!button) return false;
  const current = parseAspectRatio(button.style.aspectRatio);
  const keepsShape = media instanceof HTMLVideoElement && button.dataset.fileKind === "video";
  // A video preview that already has a valid ratio keeps it; without one, the measured ratio is
  // used as for images.
  const next = (keepsShape && current) || clampMediaAspectRatio(ratio);
  const reshaped = current === null || Math.abs(current - next) >= RATIO_TOLERANCE;
  if (reshaped) button.style.aspectRatio = String(next);
  setCachedLocalMediaAspectRatio(button.dataset.localId ?? "", next);
  setCachedMediaAspectRatio(button.dataset.fileId ?? "", next);
  // The marks come first in the condition, because a reshaped button would otherwise skip them.
  return markBubble(button, next, duration) || reshaped;
}
