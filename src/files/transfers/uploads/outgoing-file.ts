// How an upload job appears in the state and on the wire.

import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import type { FileTransfer } from "../../../core/model/files";
import type { OutgoingFrame } from "../../../core/model/frames/gateway-message";
import type { Recipient } from "../../../core/model/frames/message-frames";
import { nowSeconds } from "../../../core/platform/clock";
import { mimeFromFileName, OCTET_STREAM } from "../../../persistence/file-cache/mime-types";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import type { FileUploadJob } from "./upload-job";

/**
 * A direct chat is addressed by `to` and every other kind by `room`, never by both. Callers rely
 * on this: they spread the result into a line or frame, or take a missing `room` to mean a direct
 * chat.
 */
function recipientOf({ kind, id }: ChatTarget): Recipient {
  return kind === "dm" ? { to: id } : { room: id };
}

/** Shows the file as a chat line and a transfer before the server knows of it. */
export function withOutgoingFile(state: AppState, job: FileUploadJob, url: string | undefined): AppState {
  const { localId, name, target } = job;
  const { size, type: mime } = job.file;
  const recipient = recipientOf(target);
  // The server has given no id yet, so the shared `localId` is what ties this line to the transfer
  // below. An empty file type leaves `mime` out of the attachment, while the transfer stores null
  // for it.
  const withLine = upsertConversationMessage(state, conversationKey(target), {
    kind: "out",
    from: job.userId,
    ...recipient,
    text: job.caption,
    ts: nowSeconds(),
    id: null,
    attachment: { kind: "file", localId, name, size, ...(mime && { mime }) },
  });
  const transfer: FileTransfer = {
    localId,
    id: null,
    name,
    size,
    mime: mime || null,
    direction: "out",
    peer: target.id,
    room: recipient.room ?? null,
    status: "offering",
    progress: 0,
    url,
    acceptedBy: [],
    receivedBy: [],
  };
  // This builds on `withLine`, because building on `state` would drop the new chat line. The new
  // transfer goes ahead of the older ones.
  return {
    ...applyFileTransfersLocal(withLine, [transfer, ...state.fileTransfers]),
    status: `Файл предложен: ${name}`,
  };
}

export function withRefusalNotice(state: AppState, target: ChatTarget, reason: string): AppState {
  const { room } = recipientOf(target);
  // The conversation key comes from `target`, since the empty `to` of a notice could not tell
  // which direct chat it belongs to. No transfer is created.
  const withLine = upsertConversationMessage(state, conversationKey(target), {
    kind: "sys",
    from: "",
    to: "",
    ...(room && { room }),
    text: `Файл не отправлен: ${reason}`,
    ts: nowSeconds(),
    id: null,
  });
  return { ...withLine, status: `Отправка отклонена: ${reason}` };
}

export function offerFrame({ localId, file, name, caption, target }: FileUploadJob, overHttp: boolean): OutgoingFrame {
  const guess = mimeFromFileName(name);
  // The file's own type wins, and the name is consulted only when that is blank. A guess of
  // `OCTET_STREAM` says nothing useful, so it becomes false, and spreading false below adds no
  // `mime` key.
  const mime = file.type.trim() || (guess !== OCTET_STREAM && guess);
  return {
    type: "file_offer",
    ...(overHttp && { transport: "http" }),
    local_id: localId,
    name,
    size: file.size,
    ...(mime && { mime }),
    ...(caption && { text: caption }),
    ...recipientOf(target),
  };
}

function including(peers: readonly string[] | undefined, peer: string): string[] {
  // The set drops a peer who is reported twice, and a missing list counts as empty. The result is
  // a new array, so the earlier state's list stays unchanged.
  return [...new Set(peers).add(peer)];
}

export function withAcceptance(transfer: FileTransfer, peer: string): FileTransfer {
  return { ...transfer, acceptedBy: including(transfer.acceptedBy, peer) };
}

/**
 * A receipt also proves an upload that this tab has taken for failed. A room has many receivers, so only a
 * direct chat's upload is completed by one of them.
 */
export function withReceipt(transfer: FileTransfer, peer: string): FileTransfer {
  // Whoever has received the file must have accepted it, so the peer enters both lists even if no
  // acceptance was noted before.
  const accepted = { ...withAcceptance(transfer, peer), receivedBy: including(transfer.receivedBy, peer) };
  // In any other status, such as "offering", the receipt only adds the peer and leaves status and
  // progress as they were.
  if (transfer.status !== "uploaded" && transfer.status !== "error") return accepted;
  return { ...accepted, status: transfer.room ? "uploaded" : "complete", progress: 100, error: null };
}
