import type { ActionPayload } from "./action-payload";

/** The longest message text, in UTF-16 code units. */
export const appMsgMaxLen = 4000;

/** Why the server would not take this text, or would cut it; null when it is short enough. */
export function findLengthProblem(text: string): string | null {
  return text.length > appMsgMaxLen ? `Слишком длинное сообщение (${text.length}/${appMsgMaxLen})` : null;
}

export const MESSAGE_STATUSES = ["sending", "queued", "sent", "delivered", "read", "error"] as const;
export type MessageStatus = (typeof MESSAGE_STATUSES)[number];

export interface FileAttachment {
  kind: "file";
  name: string;
  size: number;
  /** Absent on an outgoing file until the server has accepted the offer. */
  fileId?: string;
  /** Ties an outgoing file to its transfer. */
  localId?: string;
  mime?: string;
}

interface ActionAttachment {
  kind: "action";
  payload: ActionPayload;
}

export type MessageAttachment = FileAttachment | ActionAttachment;

/** The message that a reply answers or a forward repeats. */
export interface MessageRef {
  id?: number | null;
  localId?: string;
  from?: string;
  text?: string;
  attachment?: MessageAttachment;
  via_bot?: string;
  post_author?: string;
  hidden_profile?: true;
}

export interface MessageReactions {
  counts: Record<string, number>;
  /** The signed-in user's own emoji; null and absent both mean none. */
  mine?: string | null;
}

/** One line of a conversation. */
export interface ChatMessage {
  kind: "in" | "out" | "sys";
  /** Seconds since the epoch, with a fraction. */
  ts: number;
  /** Empty only on a system line. */
  from: string;
  text: string;
  to?: string;
  room?: string;
  /** Made on this device; also the key of the line's outbox entry. */
  localId?: string;
  /** The server's id; null while a line sent from here has none yet. */
  id?: number | null;
  status?: MessageStatus;
  edited?: true;
  edited_ts?: number;
  attachment?: MessageAttachment;
  reply?: MessageRef;
  forward?: MessageRef;
  reactions?: MessageReactions;
  /** Waits until the peer is online. */
  whenOnline?: true;
  /** Milliseconds since the epoch. */
  scheduleAt?: number;
}

/**
 * The file that the line shows. A forwarded file stays in the reference: with an attachment of its own, the line
 * would count as an upload, which the outbox neither sends nor recognises.
 */
export function fileOf(message: Pick<ChatMessage, "attachment" | "forward"> | undefined): FileAttachment | undefined {
  const attachment = message?.attachment ?? message?.forward?.attachment;
  return attachment?.kind === "file" ? attachment : undefined;
}

/** Whether the server has not taken the line's file yet. Forwarded, such a file would be a card that opens nothing. */
export function isFileUnsent(message: ChatMessage): boolean {
  const file = fileOf(message);
  return file !== undefined && !file.fileId;
}

/** The line's server id when it has a real one. */
export function serverMessageId({ id }: Pick<ChatMessage, "id">): number | null {
  return typeof id === "number" && Number.isFinite(id) && id >= 1 ? Math.trunc(id) : null;
}

/** The server's id of a message, or the local one of a text or file that waited for it when the user deleted it. */
export type HiddenMessageId = number | string;

/** Names a message by its server id, or by its local id until it has one. */
export function messageSelectionKey(message: Pick<ChatMessage, "id" | "localId"> | null | undefined): string | null {
  if (!message) return null;
  const id = serverMessageId(message);
  if (id !== null) return `id:${id}`;
  const localId = message.localId?.trim();
  return localId ? `local:${localId}` : null;
}

/** The lines of a chat that has none: one list, so that whoever compares by identity sees no change. */
export const EMPTY_MESSAGES: readonly ChatMessage[] = [];

/** The user's reaction after picking an emoji: the one that is theirs already is taken back. */
export function reactionAfterPick(message: ChatMessage | undefined, picked: string): string | null {
  return message?.reactions?.mine === picked ? null : picked;
}

/** What this device has called a message, or the file that it carries, since before the server gave it an id. */
function localIdOf({ localId, attachment }: ChatMessage): string | undefined {
  return localId ?? (attachment?.kind === "file" ? attachment.localId : undefined);
}

/** Where a message stands now, whatever was added, removed or confirmed since it was picked; -1 when it is gone. */
export function findSameMessage(lines: readonly ChatMessage[], message: ChatMessage): number {
  const id = serverMessageId(message);
  if (id !== null) return lines.findIndex((line) => line.id === id);
  const localId = localIdOf(message);
  return lines.findIndex((line) => (localId ? localIdOf(line) === localId : line === message));
}

/** Whether the message can be forwarded, copied, deleted and pinned with others. For that, the server must have it. */
export function isChatMessageSelectable(message: ChatMessage | undefined): boolean {
  if (!message || message.kind === "sys" || message.attachment?.kind === "action") return false;
  return serverMessageId(message) !== null && message.status !== "sending" && message.status !== "error";
}
