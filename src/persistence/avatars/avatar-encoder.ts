/*
 * Turns an image file into a data URL small enough for the server. The file is checked by type,
 * name and size, decoded once and cropped to a 128-pixel square. That square is then exported in
 * one format and side after another until `parseAvatarDataUrl` accepts the result. When none is
 * accepted, the error of the last attempt is thrown.
 */
import { buildElement } from "../../core/dom/build-element";
import { givesOutNoise } from "../../core/platform/drawing-noise";
import { readAsDataUrl } from "../../core/platform/object-urls";
import { MIB } from "../../core/units";
import { parseAvatarDataUrl } from "./avatar-transport";

const MAX_FILE_BYTES = 6 * MIB;
/**
 * The second chance for a file whose type the browser leaves empty, as it may for HEIC.
 */
const IMAGE_FILE_NAME = /\.(png|jpe?g|gif|webp|bmp|ico|svg|hei[cf]|jfif|avif)$/i;
const AVATAR_SIDE_PX = 128;

/** Tried in this order, every format at each side, until one is small enough to be sent. */
const SIDES_PX = [AVATAR_SIDE_PX, 112, 96, 80, 64];
const FORMATS = [
  { type: "image/webp", quality: 0.82 },
  { type: "image/jpeg", quality: 0.86 },
  { type: "image/webp", quality: 0.72 },
  { type: "image/jpeg", quality: 0.74 },
  { type: "image/png", quality: undefined },
];

type Format = (typeof FORMATS)[number];
type Picture = HTMLImageElement | ImageBitmap | HTMLCanvasElement;

/** Goes through a data URL because our object URLs never carry the SVG type. */
async function decodeAsElement(file: File): Promise<HTMLImageElement> {
  const image = buildElement("img", { src: await readAsDataUrl(file) });
  await image.decode();
  // A picture without a size would give a crop of zero and an empty square. Throwing here lets
  // `decodeImage` try the other decoder.
  if (!image.naturalWidth || !image.naturalHeight) throw new Error("image_load_failed");
  return image;
}

/**
 * The bitmap decoder runs only after the element has failed. Whatever the cause, the caller sees
 * one code.
 */
function decodeImage(file: File): Promise<Picture> {
  return decodeAsElement(file)
    .catch(() => createImageBitmap(file))
    .catch(() => Promise.reject(new Error("image_load_failed")));
}

/** The picture's centred square, scaled to the given side. */
function drawSquare(picture: Picture, sidePx: number, background?: string): HTMLCanvasElement {
  const canvas = buildElement("canvas", { width: sidePx, height: sidePx });
  const context = canvas.getContext("2d");
  if (!context) throw new Error("no_canvas");
  if (background) {
    context.fillStyle = background;
    context.fillRect(0, 0, sidePx, sidePx);
  }
  // A picture of 400 × 300 gives a crop of 300, left 50 and top 0, so 50 pixels are lost on either
  // side.
  const crop = Math.min(picture.width, picture.height);
  const left = Math.floor((picture.width - crop) / 2);
  const top = Math.floor((picture.height - crop) / 2);
  context.imageSmoothingQuality = "high";
  context.drawImage(picture, left, top, crop, crop, 0, 0, sidePx, sidePx);
  return canvas;
}

async function cropFile(file: File): Promise<HTMLCanvasElement> {
  const picture = await decodeImage(file);
  try {
    return drawSquare(picture, AVATAR_SIDE_PX);
  } finally {
    // Only an `ImageBitmap` has `close`, which frees its pixels at once. The canvas keeps its own
    // copy, and `finally` covers a failed drawing too.
    if ("close" in picture) picture.close();
  }
}

async function exportSquare(square: HTMLCanvasElement, sidePx: number, { type, quality }: Format): Promise<string> {
  // JPEG has no transparency, and would turn it black.
  const canvas = drawSquare(square, sidePx, type === "image/jpeg" ? "white" : undefined);
  // A browser that cannot write `type` gives a PNG instead, which the parser accepts as well if it
  // is small enough.
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality));
  return blob ? readAsDataUrl(blob) : canvas.toDataURL(type, quality);
}

/** A data URL that `parseAvatarDataUrl` accepts. Rejects with an error whose message is a code. */
export async function encodeAvatarFromFile(file: File): Promise<string> {
  if (!file.type.startsWith("image/") && !IMAGE_FILE_NAME.test(file.name)) throw new Error("not_image");
  if (file.size > MAX_FILE_BYTES) throw new Error("file_too_large");
  if (givesOutNoise()) throw new Error("image_load_failed");

  const square = await cropFile(file);
  let lastError: unknown;
  // The side is the outer loop, so all five formats are tried at 128 pixels before any detail is
  // given up for 112.
  for (const sidePx of SIDES_PX) {
    for (const format of FORMATS) {
      try {
        const dataUrl = await exportSquare(square, sidePx, format);
        parseAvatarDataUrl(dataUrl);
        return dataUrl;
      } catch (error) {
        // Being too large is the expected failure here, but any other error also just leads to the
        // next attempt.
        lastError = error;
      }
    }
  }
  throw lastError;
}
