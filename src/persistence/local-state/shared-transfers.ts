import { type FileTransfer, UPLOAD_FAILED } from "../../core/model/files";
import { hasSameJson } from "../../core/records";
import type { Store } from "../../core/store";
import { applyFileTransfersLocal } from "../stores/delivery-state";
import {
  loadFileTransfersForUser,
  normalizePersistedTransfers,
  saveFileTransfersForUser,
} from "../stores/file-transfers";

const byFileId = (transfers: readonly FileTransfer[]) => new Map(transfers.map((transfer) => [transfer.id, transfer]));

/** An upload ends with its page, and a page can die without notice. So it is on record as failed until it is through. */
function asIfInterrupted(transfer: FileTransfer): FileTransfer {
  return transfer.status === "uploading" ? { ...transfer, status: "error", error: UPLOAD_FAILED } : transfer;
}

/** All tabs keep their transfers under one key; each writes only the records that it has changed itself. */
export function createSharedTransfers(store: Store) {
  /** This tab's records as it last loaded or stored them. */
  let lastOwn = byFileId([]);

  function load(userId: string): FileTransfer[] {
    const stored = loadFileTransfersForUser(userId);
    lastOwn = byFileId(stored);
    return stored;
  }

  function save(userId: string): void {
    const stored = loadFileTransfersForUser(userId);
    const own = normalizePersistedTransfers(store.get().fileTransfers.map(asIfInterrupted));
    const [mine, theirs] = [byFileId(own), byFileId(stored)];
    const isChanged = ({ id }: FileTransfer) => lastOwn.has(id) && !hasSameJson(mine.get(id), lastOwn.get(id));
    const added = own.filter(({ id }) => !theirs.has(id));
    const kept = stored.flatMap((record) => (isChanged(record) ? (mine.get(record.id) ?? []) : record));
    if (saveFileTransfersForUser(userId, [...added, ...kept])) lastOwn = mine;
  }

  /** A tab that signs in during another's upload has loaded that failure, and must hear that it did not come true. */
  function adopt(userId: string): void {
    const { fileTransfers } = store.get();
    const stored = byFileId(loadFileTransfersForUser(userId));
    const updated = fileTransfers.map((transfer): FileTransfer => {
      const isThrough = transfer.error === UPLOAD_FAILED && stored.get(transfer.id)?.status === "uploaded";
      return isThrough ? { ...transfer, status: "uploaded", error: null } : transfer;
    });
    if (updated.some((transfer, index) => transfer !== fileTransfers[index]))
      store.set((state) => applyFileTransfersLocal(state, updated));
  }

  return { load, save, adopt };
}

export type SharedTransfers = ReturnType<typeof createSharedTransfers>;
