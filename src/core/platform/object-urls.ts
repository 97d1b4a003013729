// An object URL has the app's origin, and a received file's type is whatever its sender claimed.
// Every such URL is therefore made here, with a type that cannot run script.

const OPAQUE_TYPE = "application/octet-stream";
const PASSIVE_TYPE =
  /^(image\/(png|apng|jpe?g|gif|webp|avif|bmp|tiff|hei[cf]|x-icon|vnd\.microsoft\.icon)|(audio|video)\/[\w.-]+|application\/pdf|text\/plain)$/;

/** Whether a browser shows content of this type without running anything in it. */
export function isPassiveType(type: string): boolean {
  const [essence = ""] = type.toLowerCase().split(";");
  return !type.includes(",") && PASSIVE_TYPE.test(essence.trim());
}

const blobsByUrl = new Map<string, Blob>();

/** An address for the bytes, typed as `type` when that is harmless and as plain bytes otherwise. */
export function createObjectUrl(blob: Blob, type = blob.type): string {
  const safeType = isPassiveType(type) ? type : OPAQUE_TYPE;
  const url = URL.createObjectURL(safeType === blob.type ? blob : blob.slice(0, blob.size, safeType));
  blobsByUrl.set(url, blob);
  return url;
}

/** The bytes behind a live address made here, with their original type. */
export function blobOfObjectUrl(url: string): Blob | null {
  return blobsByUrl.get(url) ?? null;
}

/** Frees an address made here; any other address is left alone. */
export function releaseObjectUrl(url: string | null | undefined): void {
  if (url && blobsByUrl.delete(url)) URL.revokeObjectURL(url);
}
