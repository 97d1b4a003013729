/*
 * Finds the width and height of an image from its bytes. It tries a bitmap first and falls back to
 * an image element when that throws.
 */
import { createObjectUrl, releaseObjectUrl } from "../../core/platform/object-urls";
import { asPositiveInteger } from "../../core/readers";

interface Dimensions {
  w: number | null;
  h: number | null;
}

async function measureBitmap(blob: Blob): Promise<Dimensions | null> {
  try {
    const bitmap = await createImageBitmap(blob);
    const dimensions = { w: asPositiveInteger(bitmap.width), h: asPositiveInteger(bitmap.height) };
    // Frees the decoded pixels at once instead of leaving them to the garbage collector.
    bitmap.close();
    return dimensions;
  } catch {
    return null;
  }
}

async function measureElement(blob: Blob): Promise<Dimensions> {
  const image = new Image();
  const url = createObjectUrl(blob);
  image.src = url;
  // A picture that cannot be decoded keeps its size of zero.
  await image.decode().catch(() => {});
  // Released only after decoding has ended, because the element loads from this address.
  releaseObjectUrl(url);
  return { w: asPositiveInteger(image.naturalWidth), h: asPositiveInteger(image.naturalHeight) };
}

export async function probeImageDimensions(blob: Blob): Promise<Dimensions> {
  return (await measureBitmap(blob)) ?? measureElement(blob);
}
