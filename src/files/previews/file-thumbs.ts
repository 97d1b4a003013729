/*
 * Keeps the thumbnails of photos and videos in the state and in the device cache. An image comes
 * from the server through `fetchThumb` or from a video's bytes through
 * `maybeSetVideoPosterFromBlob`, and both end in `adopt`, which shows it first and then caches it
 * if the policy agrees. `setFileThumbs` is the shared way into the state, also for callers that
 * already hold the images, and it trims the collection each time. Since much of this waits, the
 * user and the present thumbnails are checked again after the wait.
 */
import { setCachedMediaAspectRatio } from "../../chat/media/aspect-cache";
import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import { isVideoFile } from "../../core/format/files/file-kind";
import { isTransferActive } from "../../core/format/files/transfer-status";
import type { AppState } from "../../core/model/app-state";
import type { FileMeta, FileThumb } from "../../core/model/files";
import { createObjectUrl } from "../../core/platform/object-urls";
import { asPositiveInteger, asRecord, asText } from "../../core/readers";
import { withoutEntry } from "../../core/records";
import { putCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { thumbCacheId } from "../../persistence/file-cache/blob-shelf";
import type { AutoDownloadCachePolicyFeature } from "../transfers/cache-policy";
import { authorizeFileUrl } from "../transfers/http/file-urls";
import { fetchUnlessStalled, unlessStalled } from "../transfers/http/stall-limit";
import type { FileUrlInfo } from "../transfers/requests/file-url-info";
import { probeImageDimensions } from "./image-dimensions";
import { createThumbPoll, type ThumbPollOptions } from "./thumb-poll";
import { captureVideoPoster, POSTER_TYPE } from "./video-poster";

const DEFAULT_THUMB_TYPE = "image/jpeg";

/** A thumbnail's bytes, before they are given an address. */
export interface ThumbImage extends Omit<FileThumb, "url" | "ts"> {
  blob: Blob;
}

interface FileThumbsOptions extends ThumbPollOptions {
  policy: AutoDownloadCachePolicyFeature;
}

export function rememberMediaShape(fileId: string, width: number | null, height: number | null): void {
  // Stores width divided by height, so 1920 by 1080 gives about 1.78. A missing or zero side
  // stores nothing, which leaves an earlier ratio in place.
  if (width && height) setCachedMediaAspectRatio(fileId, width / Math.max(1, height));
}

/** A dimension that the new image lacks is kept from the one it replaces. */
function toThumb(image: ThumbImage, earlier: FileThumb | undefined): FileThumb {
  // If the new image has no `mediaW` and the earlier one had 1920, then 1920 stays. Values that
  // are not positive integers count as missing.
  const side = (name: "w" | "h" | "mediaW" | "mediaH") => asPositiveInteger(image[name]) ?? earlier?.[name] ?? null;
  return {
    url: createObjectUrl(image.blob, image.mime ?? undefined),
    mime: image.mime,
    ts: Date.now(),
    w: side("w"),
    h: side("h"),
    mediaW: side("mediaW"),
    mediaH: side("mediaH"),
  };
}

/**
 * A photo whose file is in memory keeps its thumbnail, or the chat would draw the whole file in its place. So does one whose
 * file is on its way, or the chat would show nothing of it until its turn comes.
 */
function keepNewest(thumbs: AppState["fileThumbs"], { fileTransfers }: AppState, maxEntries: number) {
  // Entries that are not held add false or undefined to the set. That does no harm, since it is
  // only asked about file ids.
  const held = new Set(fileTransfers.map((transfer) => (transfer.url || isTransferActive(transfer)) && transfer.id));
  const others = Object.entries(thumbs).filter(([fileId]) => !held.has(fileId));
  // Sorted oldest first, and the newest `maxEntries` are cut off the end of what is to go. Five
  // thumbnails with a limit of three lose the two oldest. Held ones are not counted towards the
  // limit.
  const surplus = others.sort(([, a], [, b]) => a.ts - b.ts).slice(0, -maxEntries);
  return surplus.reduce((kept, [fileId]) => withoutEntry(kept, fileId), thumbs);
}

async function downloadThumb(thumbUrl: string, info: FileUrlInfo): Promise<ThumbImage> {
  const { url, headers } = authorizeFileUrl(thumbUrl);
  const response = await fetchUnlessStalled(url, { headers, cache: "no-store" });
  if (!response.ok) throw new Error(`http_${response.status}`);
  // The response is there before its body has arrived, so reading the body needs a stall limit of
  // its own.
  const blob = await unlessStalled(response.blob());
  // The image is only measured when the server left out a side. A side that the server did give
  // still wins below.
  const probed = info.thumb_w && info.thumb_h ? null : await probeImageDimensions(blob);
  return {
    blob,
    mime: info.thumb_mime || blob.type || DEFAULT_THUMB_TYPE,
    w: info.thumb_w ?? probed?.w ?? null,
    h: info.thumb_h ?? probed?.h ?? null,
    mediaW: info.media_w,
    mediaH: info.media_h,
  };
}

/** The small pictures that stand for photos and videos: fetched from the server, or drawn from a video's own bytes. */
export function createFileThumbsFeature(options: FileThumbsOptions) {
  const { store, limits, policy } = options;
  const { scheduleThumbPollRetry, clearThumbPollRetry } = createThumbPoll(options);
  // Files whose poster is being drawn right now, so that a second request for the same video does
  // not start the work again.
  const capturing = new Set<string>();

  const hasThumb = (fileId: string) => store.get().fileThumbs[fileId] !== undefined;

  function setFileThumbs(images: ReadonlyMap<string, ThumbImage>): void {
    // Works on a copy and stores it once, so a whole batch causes one state update. Each file that
    // gets its image here also has its pending poll retry cleared.
    const thumbs = { ...store.get().fileThumbs };
    for (const [fileId, image] of images) {
      thumbs[fileId] = toThumb(image, thumbs[fileId]);
      clearThumbPollRetry(fileId);
    }
    store.set({ fileThumbs: keepNewest(thumbs, store.get(), limits.fileThumbMaxEntries) });
  }

  function clearFileThumb(fileId: string): void {
    if (hasThumb(fileId)) store.set({ fileThumbs: withoutEntry(store.get().fileThumbs, fileId) });
  }

  /** Shows and caches an image that was begun for `userId`, unless that user has left since. */
  async function adopt(userId: string | null, fileId: string, name: string, image: ThumbImage): Promise<void> {
    // The image may belong to a user who has since logged out, so it must reach neither the state
    // nor the cache.
    if (!userId || store.get().selfId !== userId) return;
    const { blob, ...meta } = image;
    // The size of the full media is preferred, and the thumbnail's own size stands in when that is
    // unknown.
    rememberMediaShape(fileId, image.mediaW ?? image.w, image.mediaH ?? image.h);
    setFileThumbs(new Map([[fileId, image]]));
    if (!policy.shouldCachePreview(name, image.mime, blob.size)) return;
    await putCachedFileBlob(userId, thumbCacheId(fileId), blob, { ...meta, name });
    // Runs after the write, so that the new entry is taken into account when the cache is held to
    // its policy.
    await policy.enforceFileCachePolicy(userId);
  }

  /** Answers whether the server's thumbnail arrived. */
  async function fetchThumb(fileId: string, thumbUrl: string, info: FileUrlInfo): Promise<boolean> {
    // Read before the download starts, so that `adopt` can tell whether the user has changed in
    // the meantime.
    const { selfId } = store.get();
    const image = await downloadThumb(thumbUrl, info).catch((error: unknown) => {
      pushDebugEvent("file.thumb.error", { fileId, reason: asText(asRecord(error).message) || "thumb_fetch_failed" });
      return null;
    });
    // The thumbnail is in the state by the time this call returns, because `adopt` does not wait
    // before setting it. Only the cache work goes on in the background, and the answer is not held
    // up by it.
    if (image) void adopt(selfId, fileId, info.name, image);
    return image !== null;
  }

  async function drawPoster(fileId: string, video: Blob, name: string): Promise<void> {
    const { selfId } = store.get();
    // Marked before the wait begins, since a second call can come in while the poster is drawn.
    capturing.add(fileId);
    const poster = await captureVideoPoster(video);
    capturing.delete(fileId);
    // The server's thumbnail wins over a late poster.
    if (poster && !hasThumb(fileId)) await adopt(selfId, fileId, name, { ...poster, mime: POSTER_TYPE });
  }

  function maybeSetVideoPosterFromBlob(fileId: string, blob: Blob, { name, mime }: FileMeta): void {
    // Empty files and those above the byte limit are passed over, as is anything that does not
    // count as a video.
    const drawable = blob.size > 0 && blob.size <= limits.posterMaxBytes && isVideoFile(name, mime);
    if (drawable && !hasThumb(fileId) && !capturing.has(fileId)) void drawPoster(fileId, blob, name);
  }

  return { setFileThumbs, clearFileThumb, fetchThumb, scheduleThumbPollRetry, maybeSetVideoPosterFromBlob };
}

export type FileThumbsFeature = ReturnType<typeof createFileThumbsFeature>;
