import { isVideoFile } from "../../core/format/files/file-kind";
import type { ModalState } from "../../core/model/dialogs/modal-state";
import type { Store } from "../../core/store";
import { readCachedCopy, withCachedFile } from "../transfers/cached-copy";
import { buildFileViewerModalState, type ViewerSubject } from "./viewer-record";

interface FileViewerCacheOptions {
  store: Store;
  scheduleSaveFileTransfers: () => void;
}

/** Whether the viewer was closed, or a dialog such as a call took the screen, while the cache was read. */
function isScreenLost(before: ModalState | null, now: ModalState | null): boolean {
  return now ? now !== before && now.kind !== "file_viewer" : before?.kind === "file_viewer";
}

export function createFileViewerCacheFeature({ store, scheduleSaveFileTransfers }: FileViewerCacheOptions) {
  /** Answers whether the device cache had the file, which is then on the screen unless that was lost. */
  async function tryOpenFileViewerFromCache(fileId: string, request: Partial<ViewerSubject>): Promise<boolean> {
    const before = store.get().modal;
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
    store.set((state) => ({ ...withCachedFile(state, copy), ...(!isScreenLost(before, state.modal) && { modal }) }));
    scheduleSaveFileTransfers();
    return true;
  }

  return { tryOpenFileViewerFromCache };
}
