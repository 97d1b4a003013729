/** Finds the messages that the server has made of own files whose answer was lost. */
import { captionOf } from "../../core/format/message-preview";
import type { AppState } from "../../core/model/app-state";
import { type FileTransfer, isFailedOwnTransfer, UPLOAD_FAILED } from "../../core/model/files";
import type { ChatMessage, FileAttachment } from "../../core/model/message";
import { applyFileTransfersLocal } from "../stores/delivery-state";
import { loadFileTransfersForUser } from "../stores/file-transfers";
import { isLineOfUpload } from "../stores/lasting-transfers";
import { CLOCK_SLACK_SECONDS, isSameText } from "./alike";
import { updateOwnLines } from "./outbox-lines";

/**
 * The failed file that a row of the history may have come from: the server can have made the message although its answer
 * was lost, with the connection or with the page. A line that a page has left behind has no record any more, and can be
 * days old. So it must fit the row's time closely, or the same file, sent again from another device, would count as
 * failed.
 */
function findOffered(state: AppState, chatKey: string, row: ChatMessage, file: FileAttachment) {
  const { ts } = row;
  for (const line of state.conversations[chatKey] ?? []) {
    const { id, kind, attachment, status } = line;
    if (id || kind !== "out" || attachment?.kind !== "file" || ts < line.ts - CLOCK_SLACK_SECONDS) continue;
    // The server has named this one's file already, though not its message.
    if (attachment.fileId) continue;
    if (attachment.name !== file.name || attachment.size !== file.size) continue;
    if (!isSameText(line.text, captionOf(row))) continue;
    const record = state.fileTransfers.find((transfer) => isLineOfUpload(line, transfer));
    // Of a file that the server has refused, it has made no message.
    if (record?.isKept) continue;
    const isFailed = record ? isFailedOwnTransfer(record) : status === "error" && ts <= line.ts + CLOCK_SLACK_SECONDS;
    if (isFailed) return { line, record };
  }
  return null;
}

/**
 * The record of an own file whose page has ended before it could upload it. The message may also be that of another
 * device, which can have sent all of the file: the progress says so, and a second try spares the message.
 */
function lostUpload(
  fileId: string,
  { name, size, mime }: FileAttachment,
  { room, to = "" }: ChatMessage,
): FileTransfer {
  const file = { localId: `ft-${fileId}`, id: fileId, name, size, ...(mime && { mime }) };
  const peer = room ?? to;
  return { ...file, direction: "out", peer, room: room ?? null, status: "error", error: UPLOAD_FAILED, progress: 100 };
}

/**
 * The line of an offered file becomes the message that the server seems to have made of it. The file itself was never
 * uploaded, so it goes on counting as failed.
 */
export function settleOfferedFile(state: AppState, chatKey: string, row: ChatMessage): AppState {
  const { kind, attachment: file, id } = row;
  if (kind !== "out" || file?.kind !== "file" || !file.fileId) return state;
  // A line that has this very file is joined with the row when the page is merged.
  const hasFile = ({ attachment }: ChatMessage) => attachment?.kind === "file" && attachment.fileId === file.fileId;
  if (state.conversations[chatKey]?.some(hasFile)) return state;
  const offered = findOffered(state, chatKey, row, file);
  if (!offered) return state;
  const { line, record } = offered;
  // A page that ended before the answer has stored no record of the file. One with a record was sent since, from another
  // tab.
  if (!record && loadFileTransfersForUser(state.selfId ?? "").some((stored) => stored.id === file.fileId)) return state;
  const isOffered = (other: ChatMessage) => other === line;
  const named = updateOwnLines(state, chatKey, isOffered, () => ({ ...line, id }));
  const others = state.fileTransfers.filter((transfer) => transfer !== record);
  const failed = record ? { ...record, id: file.fileId, progress: 100 } : lostUpload(file.fileId, file, row);
  return applyFileTransfersLocal(named, [failed, ...others]);
}
