import { isVideoFile } from "../../core/format/files/file-kind";
import { viewedFileOf } from "../../core/model/state/dialogs";
import type { Store } from "../../core/store";
import { readCachedCopy, withCachedFile } from "../transfers/cached-copy";
import { type ViewerSubject, withViewer } from "./viewer-record";

interface FileViewerCacheOptions {
  store: Store;
  scheduleSaveFileTransfers: () => void;
}

export function createFileViewerCacheFeature({ store, scheduleSaveFileTransfers }: FileViewerCacheOptions) {
  /** Answers whether the device cache had the file, which is then on the screen unless that was lost. */
  async function tryOpenFileViewerFromCache(fileId: string, request: Partial<ViewerSubject>): Promise<boolean> {
    const viewedBefore = viewedFileOf(store.get());
    const copy = await readCachedCopy(store, fileId, request);
    if (!copy) return false;
    const { url, meta } = copy;
    const content = {
      ...meta,
      fileId,
      url,
      caption: request.caption?.trim() || null,
      autoplay: isVideoFile(meta.name, meta.mime),
      chatKey: request.chatKey ?? null,
      msgIdx: request.msgIdx ?? null,
      line: request.line,
    };
    store.set((state) => {
      const next = withCachedFile(state, copy);
      // The user may have closed the viewer, or stepped on, during the read.
      return viewedFileOf(state) === viewedBefore ? withViewer(next, content) : next;
    });
    scheduleSaveFileTransfers();
    return true;
  }

  return { tryOpenFileViewerFromCache };
}
