import { type FileMeta, type FileTransfer, stageOfTransfer } from "../../../core/model/files";
import type { Store } from "../../../core/store";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import { findTransfer, resolveFileOrigin } from "../known-file";
import { type FileTransferStateFeature, withoutFileOffer } from "../transfer-state";

export interface DownloadRecordsOptions extends Pick<FileTransferStateFeature, "updateTransferByFileId"> {
  store: Store;
  nextTransferId: () => string;
}

/** What a download writes into the list of transfers. */
export function createDownloadRecords({ store, nextTransferId, updateTransferByFileId }: DownloadRecordsOptions) {
  function update(fileId: string, change: Partial<FileTransfer>): void {
    updateTransferByFileId(fileId, (transfer) => ({ ...transfer, ...change }));
  }

  /** Updates the file's record, or creates one: without a record, neither progress nor an error could be shown. */
  function put(fileId: string, { name, size, mime }: FileMeta, change: Partial<FileTransfer>): void {
    if (findTransfer(store.get(), fileId)) {
      update(fileId, { ...(mime && { mime }), ...change });
      return;
    }
    const identity = { localId: nextTransferId(), id: fileId, ...resolveFileOrigin(store.get(), fileId) };
    const record: FileTransfer = { ...identity, name, size, mime, status: "downloading", progress: 0, ...change };
    store.set((state) => applyFileTransfersLocal(withoutFileOffer(state, fileId), [record, ...state.fileTransfers]));
  }

  /** Puts the record back to what it was `before` the download, or removes it if there was none. */
  function restore(fileId: string, before: FileTransfer | undefined): void {
    const record = findTransfer(store.get(), fileId);
    const stage = record && stageOfTransfer(record);
    if (stage !== "downloading" && stage !== "awaited") return;
    if (before) update(fileId, { status: before.status, progress: before.progress, error: before.error });
    else
      store.set((state) =>
        applyFileTransfersLocal(
          state,
          state.fileTransfers.filter(({ id }) => id !== fileId),
        ),
      );
  }

  return { update, put, restore };
}
