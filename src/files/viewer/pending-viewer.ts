import type { ModalState } from "../../core/model/dialogs/modal-state";
import type { FileMeta } from "../../core/model/files";
import type { Store } from "../../core/store";
import { buildFileViewerModalState, type ViewerSubject } from "./viewer-record";

export interface PendingFileViewer extends ViewerSubject {
  fileId: string;
}

function isSameViewerTarget(modal: ModalState, { fileId, chatKey, msgIdx }: PendingFileViewer): boolean {
  if (modal.kind !== "file_viewer") return false;
  const sameLine = Boolean(chatKey) && msgIdx !== null && modal.chatKey === chatKey && modal.msgIdx === msgIdx;
  // The position is the weaker sign: another picture may have moved into it.
  return modal.fileId ? modal.fileId === fileId : sameLine;
}

/** A download that ends behind another dialog, or while the viewer shows something else, takes no screen. */
function canShowPendingViewer(modal: ModalState | null, target: PendingFileViewer): boolean {
  return modal === null || isSameViewerTarget(modal, target);
}

/** The one viewer that waits for a download. A newer wish replaces an older one. */
export function createPendingViewer(store: Store) {
  let pending: PendingFileViewer | null = null;

  function setPendingFileViewer(viewer: PendingFileViewer | null): void {
    pending = viewer;
  }

  function takePendingFileViewer(fileId: string): PendingFileViewer | null {
    const taken = pending?.fileId === fileId ? pending : null;
    if (taken) pending = null;
    return taken;
  }

  /** Opens the viewer on the bytes of a finished download. */
  function show(viewer: PendingFileViewer, url: string, file: FileMeta): void {
    const state = store.get();
    if (!canShowPendingViewer(state.modal, viewer)) return;
    const meta = { name: viewer.name || file.name, size: viewer.size || file.size, mime: file.mime ?? viewer.mime };
    store.set({ modal: buildFileViewerModalState(state, { ...viewer, ...meta, url }) });
  }

  return { setPendingFileViewer, takePendingFileViewer, show };
}

export type PendingViewer = ReturnType<typeof createPendingViewer>;
