import { DAY_MS, HOUR_MS } from "../units";
import type { ByChat, ChatTarget } from "./chat-target";
import type { MessageAttachment } from "./message";

/** The message that the composer is about to answer or forward. */
export interface HelperDraft {
  /** The conversation that holds the message. */
  key: string;
  preview: string;
  from?: string;
  text?: string;
  attachment?: MessageAttachment;
  id?: number;
  localId?: string;
}

export interface EditingState {
  key: string;
  /** Server id of the edited message. */
  id: number;
  /** The composer's text before editing began. */
  prevDraft: string;
}

/** The edit of a message in a chat that the user has left. */
export interface WaitingEdit {
  id: number;
  text: string;
}

export interface BoardScheduledPost {
  id: string;
  boardId: string;
  text: string;
  /** Milliseconds since the epoch, as is `createdAt`. */
  scheduleAt: number;
  createdAt: number;
}

/** A message that the server has not confirmed yet. Exactly one of `to` and `room` is set. */
export interface OutboxEntry {
  localId: string;
  /** Seconds since the epoch: the time of the matching line. */
  ts: number;
  text: string;
  to?: string;
  room?: string;
  /** "sent" means that the server has the message, but has not told its id. */
  status?: "sending" | "queued" | "sent";
  attempts?: number;
  /** Milliseconds since the epoch, as is `scheduleAt`. */
  lastAttemptAt?: number;
  /** The newest server id that the chat held at the first attempt. The message's own is higher. */
  afterId?: number;
  whenOnline?: true;
  silent?: true;
  scheduleAt?: number;
}

export type OutboxMap = ByChat<OutboxEntry[]>;

/** Whatever is left out is taken from the composer and the open chat; a null draft means none. */
export interface SendChatOptions {
  text?: string;
  target?: ChatTarget;
  replyDraft?: HelperDraft | null;
  forwardDraft?: HelperDraft | null;
  mode?: "now" | "schedule" | "when_online";
  /** Milliseconds since the epoch, for the mode "schedule". */
  scheduleAt?: number;
  silent?: boolean;
  /** Leaves the composer's text, the chat's draft and the reply and forward drafts as they are. */
  preserveComposer?: boolean;
}

/** Answers false when the message was refused; the reason is then on the screen. */
export type SendChat = (options?: SendChatOptions) => boolean;

/** How far ahead a chat message may be scheduled. */
export const maxScheduleAheadMs = 365 * DAY_MS;

/** How far ahead the schedule dialog proposes to send. */
export const SUGGESTED_SCHEDULE_DELAY_MS = HOUR_MS;
