import { asFileName, asName } from "../../core/bounded-text";
import { detectFileKind } from "../../core/format/files/file-kind";
import {
  type FileTransfer,
  isFailedOwnTransfer,
  isTerminalTransferStatus,
  TRANSFER_STATUSES,
  UNKNOWN_PEER,
  UNNAMED_FILE,
} from "../../core/model/files";
import { clamp } from "../../core/numbers";
import { asList, asNumber, asOneOf, asRecord, asText } from "../../core/readers";
import { createUserStore } from "./user-store";

/**
 * Of each kind of file, sent and received ones apart: while a chat is looked through, the client fetches photos by the
 * hundred, and these may push out no documents, no voice notes and nothing that the user has sent.
 */
const MAX_FINISHED = 200;

function withSettledProgress(transfer: FileTransfer): FileTransfer {
  const done = transfer.status === "complete" || transfer.status === "uploaded";
  const progress = done ? 100 : clamp(Math.round(transfer.progress), 0, 100);
  return progress === transfer.progress ? transfer : { ...transfer, progress };
}

/**
 * One record per file: all that still run, the newest finished ones and the older ones that must last. Records that need no
 * change stay the same objects.
 */
export function normalizeRuntimeTransfers(
  transfers: readonly FileTransfer[],
  mustLast: (transfer: FileTransfer) => boolean,
): FileTransfer[] {
  const byFile = new Map<string, FileTransfer>();
  for (const transfer of transfers) {
    const key = transfer.id ? `id:${transfer.id}` : `local:${transfer.localId}`;
    if (!byFile.has(key)) byFile.set(key, withSettledProgress(transfer));
  }
  const finished: Record<string, number> = {};
  function fits({ name, mime, direction }: FileTransfer): boolean {
    const kind = `${direction} ${detectFileKind(name, mime)}`;
    finished[kind] = (finished[kind] ?? 0) + 1;
    return finished[kind] <= MAX_FINISHED;
  }
  return [...byFile.values()].filter(
    (transfer) => !isTerminalTransferStatus(transfer.status) || fits(transfer) || mustLast(transfer),
  );
}

/** What earlier versions wrote when an own file could not be downloaded again, or one receiver could not have it. */
const ERROR_AFTER_UPLOAD = /^(download|stream)_failed$|\)$/;

/** The stored form of a finished transfer that the server or the file cache knows; null for any other value. */
function normalizeFileTransfer(value: unknown): FileTransfer | null {
  const record = asRecord(value);
  const id = typeof record.id === "string" ? record.id.trim() : "";
  const status = asOneOf(asText(record.status), TRANSFER_STATUSES);
  const direction = asOneOf(asText(record.direction), ["in", "out"]);
  const isKept = record.isKept === true;
  if (!(id || isKept) || !direction || !status || !isTerminalTransferStatus(status)) return null;

  const error = asText(record.error);
  const mime = asName(record.mime);
  const wasUploaded = direction === "out" && status === "error" && ERROR_AFTER_UPLOAD.test(error);
  return {
    localId: asText(record.localId) || `ft-${id}`,
    id: id || null,
    name: asFileName(record.name) || UNNAMED_FILE,
    size: Math.max(0, Math.round(asNumber(record.size) ?? 0)),
    direction,
    peer: asText(record.peer) || UNKNOWN_PEER,
    room: typeof record.room === "string" ? record.room : null,
    status: wasUploaded ? "uploaded" : status,
    progress: asNumber(record.progress) ?? 0,
    ...(error && !wasUploaded && { error }),
    ...(isKept && { isKept }),
    ...(mime && { mime }),
    ...(record.isHandedOver === true && { isHandedOver: true }),
  };
}

export function normalizePersistedTransfers(values: readonly unknown[]): FileTransfer[] {
  const transfers = values.flatMap((value) => normalizeFileTransfer(value) ?? []);
  return normalizeRuntimeTransfers(transfers, isFailedOwnTransfer);
}

export const {
  keyFor: fileTransfersKey,
  load: loadFileTransfersForUser,
  save: saveFileTransfersForUser,
} = createUserStore<FileTransfer[]>({
  keyPrefix: "tolvira_file_transfers_v1",
  version: 1,
  read: (stored) => normalizePersistedTransfers(asList(stored.transfers)),
  write(list) {
    const transfers = normalizePersistedTransfers(list);
    return transfers.length > 0 ? { transfers } : null;
  },
});

/** The current list, followed by the incoming records that it knows under neither of their ids. */
export function mergeFileTransfers(current: FileTransfer[], incoming: readonly FileTransfer[]): FileTransfer[] {
  const knownIds = new Set(current.flatMap(({ id, localId }) => (id ? [id, localId] : [localId])));
  const added = incoming.filter(({ id, localId }) => !knownIds.has(localId) && !(id && knownIds.has(id)));
  return added.length > 0 ? [...current, ...added] : current;
}
