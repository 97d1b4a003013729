import type { ChatTarget } from "../../../core/model/chat-target";
import type { OutboxEntry } from "../../../core/model/composer";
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
  /**
   * "queued" until its offer has left, and "offered" or, after a time, "overdue" until the server has answered that. "lost"
   * if the connection has ended first: the server may have made the file's message.
   */
  stage: "queued" | "offered" | "lost" | "overdue" | "uploading";
  /** Tells the attempts to offer the file, as the outbox does for a text. The server's message is recognised by it. */
  offer: OutboxEntry;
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
