import type { AppState } from "../../../core/model/app-state";
import { conversationKey } from "../../../core/model/chat-target";
import type { Send } from "../../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../../core/model/message";
import { nowSeconds } from "../../../core/platform/clock";
import { CLOCK_SLACK_SECONDS } from "../../../persistence/outbox/match-rows";
import { isLineOfUpload } from "../../../persistence/stores/lasting-transfers";
import type { FileUploadJob } from "./upload-job";

interface LostOffer {
  job: FileUploadJob;
  lostAt: number;
}

/**
 * Whether the server may have made this message from the offer. One of a later time is another message: the user may
 * have sent the same file from another device since.
 */
function isMessageOf({ job, lostAt }: LostOffer, { kind, attachment, ts }: ChatMessage): boolean {
  if (kind !== "out" || attachment?.kind !== "file" || attachment.localId) return false;
  const isSameFile = attachment.name === job.name && attachment.size === job.file.size;
  return isSameFile && ts >= job.offeredAt - CLOCK_SLACK_SECONDS && ts <= lostAt + CLOCK_SLACK_SECONDS;
}

/**
 * The offers whose answers were lost with the connection. The server may have made their messages all the same, which
 * then come with the history. If the user has deleted the file by then, its message is deleted for everybody. The message
 * of another upload is left alone: whoever deletes a failed file often sends it again at once.
 */
export function createLostOffers(send: Send) {
  let lost: LostOffer[] = [];

  function add(jobs: readonly FileUploadJob[]): void {
    lost.push(...jobs.map((job) => ({ job, lostAt: nowSeconds() })));
  }

  /** The same file is offered once more. Its message must not be taken for the lost one, even when its record is gone. */
  function forgetFile({ name, file, target }: FileUploadJob): void {
    const key = conversationKey(target);
    lost = lost.filter(
      ({ job }) => job.name !== name || job.file.size !== file.size || conversationKey(job.target) !== key,
    );
  }

  function takeBackDeleted({ conversations, fileTransfers }: AppState): void {
    for (const offer of lost) {
      const { localId, target } = offer.job;
      if (fileTransfers.some((transfer) => transfer.localId === localId)) continue;
      const message = conversations[conversationKey(target)]?.find(
        (line) => isMessageOf(offer, line) && !fileTransfers.some((transfer) => isLineOfUpload(line, transfer)),
      );
      const id = message && serverMessageId(message);
      if (!id) continue;
      lost = lost.filter((other) => other !== offer);
      send({ type: "message_delete", id });
    }
  }

  function forget(): void {
    lost = [];
  }

  return { add, forgetFile, takeBackDeleted, forget };
}
