import type { AppState } from "../../core/model/app-state";
import type { FileViewerModal } from "../../core/model/dialogs/modal-state";
import type { FileMeta } from "../../core/model/files";
import type { Store } from "../../core/store";
import { buildFileViewerModalState, type ViewerSubject } from "./viewer-record";

/** A file that is to be shown as soon as it has been downloaded. */
export interface PendingFileViewer extends ViewerSubject {
  fileId: string;
}

function openViewerOf({ modal }: AppState): FileViewerModal | null {
  return modal?.kind === "file_viewer" ? modal : null;
}

/** Names the file that the open viewer shows. Its record changes more often, as when a thumbnail gives way to the file. */
export function viewedFileOf(state: AppState): string | null {
  const viewer = openViewerOf(state);
  return viewer && (viewer.fileId ?? viewer.url);
}

/** Opens the viewer on the bytes of a finished download, unless another dialog has the screen. */
export function showPendingViewer(store: Store, viewer: PendingFileViewer, url: string, file: FileMeta): void {
  const state = store.get();
  if (state.modal && !openViewerOf(state)) return;
  const meta = { name: viewer.name || file.name, size: viewer.size || file.size, mime: file.mime ?? viewer.mime };
  store.set({ modal: buildFileViewerModalState(state, { ...viewer, ...meta, url }) });
}
