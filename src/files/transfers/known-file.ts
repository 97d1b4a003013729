// What the state knows about a file, wherever it keeps it.

import type { AppState } from "../../core/model/app-state";
import { conversationKey } from "../../core/model/chat-target";
import { type FileMeta, type FileTransfer, UNKNOWN_PEER, UNNAMED_FILE } from "../../core/model/files";
import { type ChatMessage, fileOf } from "../../core/model/message";

export type FileOrigin = Pick<FileTransfer, "direction" | "peer" | "room">;

export function findTransfer(state: AppState, fileId: string): FileTransfer | undefined {
  return state.fileTransfers.find(({ id }) => id === fileId);
}

export function toFileMeta(file: Partial<FileMeta> | undefined): FileMeta {
  return { name: file?.name || UNNAMED_FILE, size: file?.size ?? 0, mime: file?.mime || null };
}

export function originOf(message: ChatMessage | undefined): FileOrigin {
  // A forwarded file was not uploaded by this line, whoever has sent it.
  const outgoing = message?.kind === "out" && message.attachment !== undefined;
  const peer = outgoing ? message.to || message.room : message?.from;
  return { direction: outgoing ? "out" : "in", peer: peer || UNKNOWN_PEER, room: message?.room ?? null };
}

function findOffer(state: AppState, fileId: string) {
  return state.fileOffersIn.find(({ id }) => id === fileId);
}

function findInOpenChat({ selected, conversations }: AppState, fileId: string): ChatMessage | undefined {
  const lines = selected ? conversations[conversationKey(selected)] : undefined;
  return lines?.findLast((line) => fileOf(line)?.fileId === fileId);
}

/** The newest line that shows the file. One that is fetched ahead belongs to a chat that is not open. */
export function findFileLine(state: AppState, fileId: string): ChatMessage | undefined {
  const holdsFile = (line: ChatMessage) => fileOf(line)?.fileId === fileId;
  return findInOpenChat(state, fileId) ?? Object.values(state.conversations).flat().findLast(holdsFile);
}

/**
 * Whether a transfer or a chat still shows the file. If not, its message has been deleted, and a late answer of the
 * server must not bring the file back.
 */
export function isFileHeld(state: AppState, fileId: string): boolean {
  return findTransfer(state, fileId) !== undefined || findFileLine(state, fileId) !== undefined;
}

export function resolveFileMeta(state: AppState, fileId: string): FileMeta {
  return toFileMeta(findTransfer(state, fileId) ?? findOffer(state, fileId) ?? fileOf(findFileLine(state, fileId)));
}

/** For a file that has no transfer record yet. */
export function resolveFileOrigin(state: AppState, fileId: string): FileOrigin {
  const offer = findOffer(state, fileId);
  return offer ? { direction: "in", peer: offer.from, room: offer.room } : originOf(findFileLine(state, fileId));
}
