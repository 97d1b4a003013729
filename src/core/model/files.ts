export const TRANSFER_STATUSES = [
  "offering",
  "uploading",
  "uploaded",
  "downloading",
  "complete",
  "rejected",
  "error",
] as const;
export type TransferStatus = (typeof TRANSFER_STATUSES)[number];

/** Stands in for a missing file name. */
export const UNNAMED_FILE = "файл";
export const UPLOAD_FAILED = "upload_failed";
export const UNKNOWN_PEER = "—";

/** One upload or download. */
export interface FileTransfer {
  localId: string;
  /** The server's file id; null until the server has accepted an outgoing offer. */
  id: string | null;
  name: string;
  size: number;
  direction: "in" | "out";
  /** The other user, or the room id of a room upload; "—" when unknown. */
  peer: string;
  room: string | null;
  status: TransferStatus;
  /** 0 to 100. */
  progress: number;
  error?: string | null;
  /** The server has refused an own file for now. The device's file cache keeps it, under its local id. */
  isKept?: boolean;
  mime?: string | null;
  /** Whether the server has been given all of an own file over HTTP. */
  isHandedOver?: boolean;
  /** Object URL of the bytes in memory. Never stored, nor are the two lists below. */
  url?: string;
  acceptedBy?: string[];
  receivedBy?: string[];
}

/** An incoming file that waits for the user's decision. */
export interface FileOffer {
  id: string;
  from: string;
  name: string;
  size: number;
  room: string | null;
  mime?: string;
}

export interface FileThumb {
  url: string;
  mime: string | null;
  /** When it was set, in milliseconds; the oldest go first when there are too many. */
  ts: number;
  /** Pixel size of the thumbnail itself. */
  w: number | null;
  h: number | null;
  /** Pixel size of the full media. */
  mediaW: number | null;
  mediaH: number | null;
}

/** How far a file has come. docs/files.md tells what each means, and who moves a file from one to the next. */
export type TransferStage = Exclude<TransferStatus, "offering"> | "unanswered" | "awaited";

export function stageOfTransfer({ status, direction }: Pick<FileTransfer, "status" | "direction">): TransferStage {
  if (status !== "offering") return status;
  return direction === "out" ? "unanswered" : "awaited";
}

export function isTerminalTransferStatus(status: TransferStatus): boolean {
  return status === "complete" || status === "uploaded" || status === "error" || status === "rejected";
}

export function isFailedOwnTransfer({ direction, status }: FileTransfer): boolean {
  return direction === "out" && status === "error";
}

export function hasActiveFileTransfers(transfers: readonly FileTransfer[]): boolean {
  return transfers.some(({ status }) => status === "uploading" || status === "downloading");
}

export function hasTerminalTransfers(transfers: readonly FileTransfer[]): boolean {
  return transfers.some(({ status }) => isTerminalTransferStatus(status));
}

export function fileTransferCounts(transfers: readonly FileTransfer[]) {
  const count = (wanted: TransferStatus) => transfers.filter(({ status }) => status === wanted).length;
  const uploading = count("uploading");
  const downloading = count("downloading");
  return {
    total: transfers.length,
    uploading,
    downloading,
    active: uploading + downloading,
    error: count("error"),
    terminal: transfers.filter(({ status }) => isTerminalTransferStatus(status)).length,
  };
}

/** What is known of a file before its bytes arrive; the size is 0 when unknown. */
export interface FileMeta {
  name: string;
  size: number;
  mime: string | null;
}

/** The largest files that are downloaded without being asked for; 0 means never. */
export interface AutoDownloadPrefs {
  photoMaxBytes: number;
  videoMaxBytes: number;
  /** Audio counts as a file. */
  fileMaxBytes: number;
}
