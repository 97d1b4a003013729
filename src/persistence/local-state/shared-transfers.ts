import { type FileTransfer, UPLOAD_FAILED } from "../../core/model/files";
import { asList } from "../../core/readers";
import type { Store } from "../../core/store";
import { applyFileTransfersLocal } from "../stores/delivery-state";
import {
  loadFileTransfersForUser,
  normalizePersistedTransfers,
  saveFileTransfersForUser,
} from "../stores/file-transfers";
import { mergeEdits } from "../stores/merge-edits";

/**
 * A running upload is stored as failed. It ends with its page, which can be killed without a chance to write anything;
 * the next page must not show the file as sent. The record is corrected when the upload has succeeded.
 */
function asIfInterrupted(transfer: FileTransfer): FileTransfer {
  return transfer.status === "uploading" ? { ...transfer, status: "error", error: UPLOAD_FAILED } : transfer;
}

/**
 * Tabs can read the storage a moment late, so another tab may have put the failure of an upload back over its
 * correction. An upload that is through stays so.
 */
function withUploaded(stored: FileTransfer[], own: readonly FileTransfer[]): FileTransfer[] {
  const uploaded = new Map(
    own.filter(({ status }) => status === "uploaded").map((transfer) => [transfer.id, transfer]),
  );
  return stored.map((transfer) => (transfer.error === UPLOAD_FAILED && uploaded.get(transfer.id)) || transfer);
}

/**
 * Shares the stored list of transfers between the tabs. Each tab writes only the records that it has changed itself. It
 * does not show what the others add, because a transfer runs only in the tab that began it.
 */
export function createSharedTransfers(store: Store) {
  /** This tab's records as it last loaded or stored them. */
  let lastOwn: FileTransfer[] = [];

  function load(userId: string): FileTransfer[] {
    lastOwn = loadFileTransfersForUser(userId);
    return lastOwn;
  }

  function save(userId: string): void {
    const own = normalizePersistedTransfers(store.get().fileTransfers.map(asIfInterrupted));
    const stored = withUploaded(loadFileTransfersForUser(userId), own);
    const merged = asList(mergeEdits(lastOwn, own, stored));
    if (saveFileTransfersForUser(userId, normalizePersistedTransfers(merged))) lastOwn = own;
  }

  /**
   * A tab that signed in during another tab's upload has loaded it as failed. When the upload succeeds, the other tab
   * corrects the stored record, and this one takes the correction over.
   */
  function adopt(userId: string): void {
    const { fileTransfers } = store.get();
    const stored = loadFileTransfersForUser(userId);
    const isUploaded = (fileId: string | null) =>
      stored.some(({ id, status }) => id === fileId && status === "uploaded");
    const updated = fileTransfers.map((transfer): FileTransfer => {
      const isThrough = transfer.error === UPLOAD_FAILED && isUploaded(transfer.id);
      return isThrough ? { ...transfer, status: "uploaded", error: null } : transfer;
    });
    if (updated.some((transfer, index) => transfer !== fileTransfers[index]))
      store.set((state) => applyFileTransfersLocal(state, updated));
  }

  /** Stores the records again when the user has deleted the browser's data. Without them, failed files pass for sent. */
  function restore(userId: string): void {
    lastOwn = [];
    save(userId);
  }

  return { load, save, adopt, restore };
}

export type SharedTransfers = ReturnType<typeof createSharedTransfers>;
