import { isVideoFile } from "../../core/format/files/file-kind";
import type { Store } from "../../core/store";
import { readCachedCopy, withCachedFile } from "../transfers/cached-copy";
import { buildFileViewerModalState, type ViewerSubject } from "./viewer-record";

interface FileViewerCacheOptions {
  store: Store;
  scheduleSaveFileTransfers: () => void;
}

export function createFileViewerCacheFeature({ store, scheduleSaveFileTransfers }: FileViewerCacheOptions) {
  /** Answers whether the device cache had the file, which is then on the screen. */
  async function tryOpenFileViewerFromCache(fileId: string, request: Partial<ViewerSubject>): Promise<boolean> {
    const copy = await readCachedCopy(store, fileId, request);
    if (!copy) return false;
    const { url, meta } = copy;
    const modal = buildFileViewerModalState(store.get(), {
      ...meta,
      fileId,
      url,
      caption: request.caption?.trim() || null,
      autoplay: isVideoFile(meta.name, meta.mime),
      chatKey: request.chatKey ?? null,
      msgIdx: request.msgIdx ?? null,
      line: request.line,
    });
    store.set((state) => ({ ...withCachedFile(state, copy), modal }));
    scheduleSaveFileTransfers();
    return true;
  }

  return { tryOpenFileViewerFromCache };
}
