import type { FileMeta } from "../../core/model/files";
import type { Store } from "../../core/store";
import { type ViewerSubject, withViewer } from "./viewer-record";

/** A file that is to be shown as soon as it has been downloaded. */
export interface PendingFileViewer extends ViewerSubject {
  fileId: string;
}

/** Opens the viewer on the bytes of a finished download, unless another dialog has the screen. */
export function showPendingViewer(store: Store, viewer: PendingFileViewer, url: string, file: FileMeta): void {
  const meta = { name: viewer.name || file.name, size: viewer.size || file.size, mime: file.mime ?? viewer.mime };
  store.set((state) => withViewer(state, { ...viewer, ...meta, url }));
}
