import type { ChatTarget } from "../../../core/model/chat-target";
import type { ProgressMeter } from "../progress-meter";

export interface FileUploadJob extends ProgressMeter {
  /** Shared with the transfer record and the chat line's attachment. */
  localId: string;
  /** Who is sending; nothing of the job may leave from another account. */
  userId: string;
  file: File;
  /** True while the chosen file is still copied. Its offer, and those of the later files of its chat, wait for that. */
  isBeingCopied: boolean;
  name: string;
  target: ChatTarget;
  caption: string;
  /**
   * "queued" until its offer has left, and "offered" until the server has answered that. If no answer comes, it is
   * "overdue" and no longer holds up later files, and then "failed" for the user too.
   */
  stage: "queued" | "offered" | "overdue" | "failed" | "uploading";
  /** How often the file has been offered. */
  offers: number;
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
