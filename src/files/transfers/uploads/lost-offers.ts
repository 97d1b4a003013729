import type { AppState } from "../../../core/model/app-state";
import { conversationKey } from "../../../core/model/chat-target";
import type { Send } from "../../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../../core/model/message";
import { CLOCK_SLACK_SECONDS } from "../../../persistence/outbox/match-rows";
import { isLineOfUpload } from "../../../persistence/stores/lasting-transfers";
import type { FileUploadJob } from "./upload-job";

/**
 * Whether the server may have made this message from the offer. One of another time is another message: the user may
 * have sent the same file from another device, because the connection of this one was silent.
 */
function isMessageOf(
  { name, file, offeredAt }: FileUploadJob,
  { kind, attachment, forward, ts }: ChatMessage,
): boolean {
  if (kind !== "out" || attachment?.kind !== "file" || attachment.localId || forward) return false;
  const isSameFile = attachment.name === name && attachment.size === file.size;
  return isSameFile && Math.abs(ts - offeredAt) <= CLOCK_SLACK_SECONDS;
}

/**
 * The offers whose answers were lost with the connection. The server may have made their messages all the same, which
 * then come with the history. If the user has deleted the file by then, its message is deleted for everybody. The message
 * of another upload is left alone: whoever deletes a failed file often sends it again at once.
 */
export function createLostOffers(send: Send) {
  let lost: FileUploadJob[] = [];
  /** The messages of the offers that were answered, in any tab. */
  const answeredIds = new Set<number | null>();

  function takeBackDeleted({ conversations, fileTransfers }: AppState): void {
    const isOfOtherUpload = (line: ChatMessage) =>
      answeredIds.has(serverMessageId(line)) || fileTransfers.some((transfer) => isLineOfUpload(line, transfer));
    for (const job of lost) {
      if (fileTransfers.some(({ localId }) => localId === job.localId)) continue;
      const lines = conversations[conversationKey(job.target)];
      const message = lines?.find((line) => isMessageOf(job, line) && !isOfOtherUpload(line));
      const id = message && serverMessageId(message);
      if (!id) continue;
      lost = lost.filter((other) => other !== job);
      send({ type: "message_delete", id });
    }
  }

  return {
    add: (jobs: readonly FileUploadJob[]) => void lost.push(...jobs),
    noteAnswer: (messageId: number | null) => void answeredIds.add(messageId),
    takeBackDeleted,
    forget(): void {
      lost = [];
    },
  };
}
