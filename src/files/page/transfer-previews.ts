import type { FileTransfer } from "../../core/model/files";
import { createObjectUrl, releaseObjectUrl } from "../../core/platform/object-urls";
import { getCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { hasPreview } from "./file-rows";

/** Pictures for the finished transfers whose bytes are only in the device cache, kept while they are listed. */
export function createTransferPreviews(onLoaded: () => void) {
  /** Null while the file is being read. */
  const urls = new Map<string, string | null>();

  async function loadTransferPreview(userId: string, fileId: string): Promise<void> {
    urls.set(fileId, null);
    const entry = await getCachedFileBlob(userId, fileId);
    if (urls.get(fileId) !== null) return;
    if (!entry) {
      // Asked again when the list is next drawn.
      urls.delete(fileId);
      return;
    }
    urls.set(fileId, createObjectUrl(entry.blob));
    onLoaded();
  }

  /** Starts the read when the preview is asked for first. */
  function urlFor(userId: string | null, transfer: FileTransfer): string | null {
    const { id, url } = transfer;
    if (!userId || !id || url || !hasPreview(transfer)) return null;
    if (!urls.has(id)) void loadTransferPreview(userId, id);
    return urls.get(id) ?? null;
  }

  function revokeStalePreviews(transfers: readonly FileTransfer[]): void {
    const listed = new Set(transfers.map(({ id }) => id));
    for (const [fileId, url] of urls) {
      if (listed.has(fileId)) continue;
      urls.delete(fileId);
      releaseObjectUrl(url);
    }
  }

  return { urlFor, revokeStalePreviews };
}
