import type { ChatTarget } from "../../../core/model/chat-target";
import type { ProgressMeter } from "../progress-meter";

export interface FileUploadJob extends ProgressMeter {
  /** Shared with the transfer record and the chat line's attachment. */
  localId: string;
  /** Who is sending; nothing of the job may leave from another account. */
  userId: string;
  file: File;
  name: string;
  target: ChatTarget;
  caption: string;
  /** "queued" until its offer has left, and "offered" or, after a time, "overdue" until the server has answered that. */
  stage: "queued" | "offered" | "overdue" | "uploading";
  /** Known from the server's answer on. */
  fileId?: string;
  /** The offset that the server is known to have reached. */
  bytesSent: number;
  /** Known once the server has all of the file by HTTP: how many such files it was still working on. */
  filesAhead?: number;
  /** The transports stop at their next step and leave the record alone. */
  aborted: boolean;
}

export type AcceptedUploadJob = FileUploadJob & { fileId: string };
