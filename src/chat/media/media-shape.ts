/*
 * Decides from size, name and type what shape a picture or video takes before it is drawn. Ratios
 * come from the sizes told with the file and from the cache of measured shapes, with a fixed
 * default when neither knows. The same numbers tell stickers from pictures and limit the width of
 * a row.
 */
import { isVideoNoteName, lowerCaseMime } from "../../core/format/files/file-kind";
import { getCachedLocalMediaAspectRatio, getCachedMediaAspectRatio } from "./aspect-cache";
import type { AttachmentInfo } from "./attachment-info";

const DEFAULT_IMAGE_RATIO = 4 / 3;
const DEFAULT_VIDEO_RATIO = 16 / 9;
/**
 * The limits are about each other's inverse (1 / 0.85 ≈ 1.18), so upright and lying pictures are
 * treated alike. 500 × 600 gives 0.83 and is out.
 */
const NEAR_SQUARE = { min: 0.85, max: 1.18 };
const MAX_STICKER_BYTES = 600_000;
const DEFAULT_BASE_WIDTH_PX = 420;
const MEDIA_ROW_WIDTH_FACTOR = 0.33;

export function isNearSquare(ratio: number): boolean {
  return ratio >= NEAR_SQUARE.min && ratio <= NEAR_SQUARE.max;
}

/**
 * An unknown ratio or a size of 0 is a no. Type or file name is enough to count as WebP, since
 * either can be missing.
 */
export function isStickerCandidate(
  { isImage, name, size, mime }: Pick<AttachmentInfo, "isImage" | "name" | "size" | "mime">,
  ratio: number | null,
): boolean {
  const isWebp = lowerCaseMime(mime) === "image/webp" || name.toLowerCase().endsWith(".webp");
  return isImage && isWebp && ratio !== null && isNearSquare(ratio) && size > 0 && size <= MAX_STICKER_BYTES;
}

export function isVideoNote(info: AttachmentInfo): boolean {
  return info.isVideo && isVideoNoteName(info.name);
}

function ratioOf(width: number | null, height: number | null): number | null {
  // A missing or zero side gives null, which lets the caller go on to the next source instead of
  // dividing by zero.
  return width && height ? width / height : null;
}

export function resolvePreviewAspectRatio(info: AttachmentInfo): number | null {
  // The thumbnail's size is preferred to that of the full media.
  const told = ratioOf(info.thumbW, info.thumbH) ?? ratioOf(info.mediaW, info.mediaH);
  const measured = getCachedMediaAspectRatio(info.fileId) ?? getCachedLocalMediaAspectRatio(info.transfer?.localId);
  // A loaded picture tells its shape more exactly than its thumbnail's size does.
  return info.isVideo ? (told ?? measured) : (measured ?? told);
}

function defaultMediaAspectRatio({ isVideo }: AttachmentInfo): number {
  return isVideo ? DEFAULT_VIDEO_RATIO : DEFAULT_IMAGE_RATIO;
}

/** The `aspect-ratio` by which a preview reserves its space before anything has loaded. */
export function previewAspectRatio(info: AttachmentInfo): string {
  return isVideoNote(info) ? "1 / 1" : String(resolvePreviewAspectRatio(info) ?? defaultMediaAspectRatio(info));
}

/**
 * The thumbnail's width goes first: one of 320 gives 105.6, so 106, even if the media itself is
 * 1920 wide.
 */
export function mediaRowMaxWidthPx({ thumbW, mediaW }: AttachmentInfo): number {
  const mediaBaseWidth = thumbW ?? mediaW ?? DEFAULT_BASE_WIDTH_PX;
  return Math.round(mediaBaseWidth * MEDIA_ROW_WIDTH_FACTOR);
}
