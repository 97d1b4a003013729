// An object URL has the app's origin, and a received file's type is whatever its sender claimed.
// Every such URL is therefore made here, with a type that cannot run script.

const OPAQUE_TYPE = "application/octet-stream";
const PASSIVE_TYPE =
  /^(image\/(png|apng|jpe?g|gif|webp|avif|bmp|tiff|hei[cf]|x-icon|vnd\.microsoft\.icon)|(audio|video)\/[\w.-]+|application\/pdf|text\/plain)$/;

/** A recording's type without its codecs. The comma between two codecs would look like the start of another type. */
function withoutCodecs(type: string): string {
  return type.replace(/^\s*((?:audio|video)\/[\w.-]+)\s*;.*$/is, "$1");
}

/** Whether a browser shows content of this type without running anything in it. */
export function isPassiveType(type: string): boolean {
  const bareType = withoutCodecs(type);
  const [essence = ""] = bareType.toLowerCase().split(";");
  return !bareType.includes(",") && PASSIVE_TYPE.test(essence.trim());
}

const SVG_TYPE = "image/svg+xml";

const blobsByUrl = new Map<string, Blob>();
/** The addresses of SVG pictures, each with its data address once that has been asked for. */
const svgDataUrls = new Map<string, Promise<string> | null>();

/** An address for the bytes, typed as `type` when that is harmless and as plain bytes otherwise. */
export function createObjectUrl(blob: Blob, type = blob.type): string {
  const bareType = withoutCodecs(type);
  const typed = bareType === blob.type ? blob : blob.slice(0, blob.size, bareType);
  // Judged as the blob took it: a type with an odd character is dropped, and untyped bytes are sniffed.
  const url = URL.createObjectURL(isPassiveType(typed.type) ? typed : blob.slice(0, blob.size, OPAQUE_TYPE));
  blobsByUrl.set(url, blob);
  if (type.toLowerCase().startsWith(SVG_TYPE)) svgDataUrls.set(url, null);
  return url;
}

/** The bytes behind a live address made here, with their original type. */
export function blobOfObjectUrl(url: string): Blob | null {
  return blobsByUrl.get(url) ?? null;
}

/** Empty when the bytes cannot be read. */
export function readAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onloadend = () => resolve(typeof reader.result === "string" ? reader.result : "");
    reader.readAsDataURL(blob);
  });
}

/**
 * Shows an address in an image element. SVG is drawn only under its own type, which an object URL must
 * never bear; a data address has no origin, so it stays harmless even when opened in a tab of its own.
 */
export function setImageSource(image: HTMLImageElement, url: string): void {
  const svg = svgDataUrls.has(url) && blobOfObjectUrl(url);
  if (!svg) {
    image.src = url;
    return;
  }
  const reading = svgDataUrls.get(url) ?? readAsDataUrl(svg.slice(0, svg.size, SVG_TYPE));
  svgDataUrls.set(url, reading);
  void reading.then((dataUrl) => {
    image.src = dataUrl || url;
  });
}

/** For every picture that is drawn unasked: a tiny SVG can take minutes to draw, so only the viewer shows one. */
export function withoutSvg(url: string | null): string | null {
  return url && svgDataUrls.has(url) ? null : url;
}

/** Somewhat more than a phone's photo has. */
const MAX_UNASKED_PIXELS = 8192 ** 2;

/**
 * For the same pictures: one of a few kilobytes can have sides that take seconds to draw, and is left to the viewer too.
 * A browser knows the sides once a picture has loaded, and decodes the rest only when it is visible.
 */
export function unlessHuge(image: HTMLImageElement, renderSubstitute: () => HTMLElement): HTMLImageElement {
  const isHuge = () => image.naturalWidth * image.naturalHeight > MAX_UNASKED_PIXELS;
  function judge(): void {
    if (isHuge()) image.replaceWith(renderSubstitute());
    else image.style.visibility = "";
  }
  // One that was shown before has its sides at once, and would blink if it waited for its "load".
  if (!image.naturalWidth || isHuge()) image.style.visibility = "hidden";
  image.addEventListener("load", judge);
  image.addEventListener("error", judge);
  return image;
}

export function isPlaying(url: string | undefined): boolean {
  const players = document.querySelectorAll<HTMLMediaElement>("audio, video");
  return [...players].some((player) => player.src === url && !player.paused);
}

/** Frees an address made here, or one that is still to come; any other address is left alone. */
export function releaseObjectUrl(url: string | Promise<string> | null | undefined): void {
  if (url instanceof Promise) {
    void url.then(releaseObjectUrl);
    return;
  }
  if (!url || !blobsByUrl.delete(url)) return;
  svgDataUrls.delete(url);
  URL.revokeObjectURL(url);
}
