import { isVideoFile } from "../../core/format/files/file-kind";
import type { AppState } from "../../core/model/app-state";
import { viewedFileOf } from "../../core/model/state/dialogs";
import type { Store } from "../../core/store";
import { readCachedCopy, withCachedFile } from "../transfers/cached-copy";
import { buildFileViewerModalState, type ViewerSubject } from "./viewer-record";

interface FileViewerCacheOptions {
  store: Store;
  scheduleSaveFileTransfers: () => void;
}

/** Whether the user closed the viewer or stepped on, or a dialog such as a call took the screen, during the read. */
function isScreenLost(before: AppState, now: AppState): boolean {
  if (viewedFileOf(now) !== viewedFileOf(before)) return true;
  return now.modal !== null && now.modal.kind !== "file_viewer" && now.modal !== before.modal;
}

export function createFileViewerCacheFeature({ store, scheduleSaveFileTransfers }: FileViewerCacheOptions) {
  /** Answers whether the device cache had the file, which is then on the screen unless that was lost. */
  async function tryOpenFileViewerFromCache(fileId: string, request: Partial<ViewerSubject>): Promise<boolean> {
    const before = store.get();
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
    store.set((state) => ({ ...withCachedFile(state, copy), ...(!isScreenLost(before, state) && { modal }) }));
    scheduleSaveFileTransfers();
    return true;
  }

  return { tryOpenFileViewerFromCache };
}
