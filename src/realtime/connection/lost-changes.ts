import type { AppState } from "../../core/model/app-state";
import { chatAddressForKey } from "../../core/model/chat-target";
import { type ChangeFrame, traitsOf } from "../../core/model/frames/frame-traits";
import type { GatewayMessage, OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { getOwnProfile } from "../../core/model/state/account/own-profile";
import { findRoom } from "../../core/model/state/account/rooms";
import { asList, asPositiveInteger, asRawText, asRecord, asText, type UnknownRecord } from "../../core/readers";
import type { Store } from "../../core/store";
import { historyResultKey } from "../../persistence/history/history-result";

/** A server that never answers a request would otherwise get it after every sign-in. */
const MAX_REPEATS = 5;

/** The fields that name what is changed. All others, but for the type, are its new values. */
const SUBJECTS = ["id", "peer", "group_id", "board_id", "member_id"];

export interface SentChange {
  change: ChangeFrame;
  /** The chat of a changed message. A file that was called off before the server had named its message has none. */
  chatKey: string;
  /** What the server had beforehand. Null when an earlier change, still unanswered, makes that uncertain. */
  before: UnknownRecord | null;
  repeats: number;
}

function isChange(frame: OutgoingFrame): frame is ChangeFrame {
  return traitsOf(frame).confirmedBy !== undefined;
}

const nameOf = (change: ChangeFrame) => JSON.stringify(change, ["type", ...SUBJECTS]);

/** An answer that doesn't name its subject, such as the refusal of an edit, is about any. */
function isAnswerTo(frame: GatewayMessage, change: ChangeFrame): boolean {
  const asked = asRecord(change);
  const isOther = (field: string) =>
    field in asked && asText(frame[field]) && asText(frame[field]) !== asText(asked[field]);
  return frame.type === traitsOf(change).confirmedBy && !SUBJECTS.some(isOther);
}

/** What the server has, as far as this device knows. The values are named as in the request. */
function knownRecord(state: AppState, change: ChangeFrame, chatKey: string): UnknownRecord {
  switch (change.type) {
    case "message_edit":
    case "message_delete":
    case "reaction_set": {
      const line = state.conversations[chatKey]?.find(({ id }) => id === change.id);
      return { text: line?.text, emoji: line?.reactions?.mine };
    }
    case "mute_set":
      return { value: state.muted.includes(change.peer) };
    case "block_set":
      return { value: state.blocked.includes(change.peer) };
    case "group_post_set":
      return { value: findRoom(state, "group", change.group_id)?.post_banned?.includes(change.member_id) ?? false };
    case "group_rename":
    case "group_set_info":
      return { ...findRoom(state, "group", change.group_id) };
    case "board_rename":
    case "board_set_info":
      return { ...findRoom(state, "board", change.board_id) };
    case "profile_set":
      return { ...getOwnProfile(state) };
  }
}

/**
 * Repeats what the user has changed and the connection has lost. When no answer has come, either the request was lost or
 * only its answer. What the server tells after the next sign-in shows which: a value that is still as it was before the
 * request is set again. Any other has arrived, or another device has changed it since.
 */
export function createLostChanges(store: Store, send: Send) {
  const unanswered = new Map<string, SentChange>();
  const lost = new Map<string, SentChange>();

  function noteSent(change: OutgoingFrame): void {
    if (!isChange(change)) return;
    const state = store.get();
    const name = nameOf(change);
    const holdsMessage = (key: string) =>
      "id" in change && state.conversations[key]?.some(({ id }) => id === change.id);
    const chatKey = Object.keys(state.conversations).find(holdsMessage) ?? "";
    const isCertain = !unanswered.has(name) && !lost.has(name);
    const before = isCertain ? knownRecord(state, change, chatKey) : null;
    // Repeated after this newer change, the lost one would undo it.
    lost.delete(name);
    const isLost = state.conn !== "connected";
    (isLost ? lost : unanswered).set(name, { change, chatKey, before, repeats: 0 });
  }

  /** Answers the change that the server refuses with this frame. */
  function noteAnswer(frame: GatewayMessage): SentChange | undefined {
    if (unanswered.size === 0) return;
    // A server may leave out whose reaction it is.
    if (frame.type === "reaction_update" && ![store.get().selfId, ""].includes(asText(frame.user))) return;
    // The server answers in order.
    const [name, answered] = [...unanswered].find(([, { change }]) => isAnswerTo(frame, change)) ?? [];
    if (!name) return;
    unanswered.delete(name);
    return frame.ok === false ? answered : undefined;
  }

  function onDisconnect(): void {
    for (const [name, sent] of unanswered) lost.set(name, sent);
    unanswered.clear();
  }

  /** Of a form with several values, those that another device has changed meanwhile stay. */
  function repeat(name: string, sent: SentChange, now: UnknownRecord): void {
    lost.delete(name);
    const { change, before } = sent;
    const isSame = (value: unknown, other: unknown) => (value ?? "") === (other ?? "");
    const fields = Object.keys(change).filter((field) => field !== "type" && !SUBJECTS.includes(field));
    const overtaken = fields.filter((field) => before && !isSame(now[field], before[field]));
    const next = { ...change, ...Object.fromEntries(overtaken.map((field) => [field, now[field]])) };
    const isDone = fields.length > 0 && fields.every((field) => isSame(asRecord(next)[field], now[field]));
    if (!isDone && send(next)) unanswered.set(name, { ...sent, change: next, before: now });
  }

  /** Called after each sign-in, once the server has told the user's profile, rooms and blocked contacts. */
  function onGreeted(): void {
    for (const [name, sent] of lost) {
      const { change, chatKey } = sent;
      const address = chatAddressForKey(chatKey);
      if ("id" in change && !address) continue;
      if (++sent.repeats > MAX_REPEATS) lost.delete(name);
      else if (!("id" in change)) repeat(name, sent, knownRecord(store.get(), change, chatKey));
      else if (address) send({ type: "history", ...address, before_id: change.id + 1, limit: 1 });
    }
  }

  function onHistory(frame: GatewayMessage): void {
    const rows = asList(frame.rows).map(asRecord);
    for (const [name, sent] of lost) {
      const { change, chatKey } = sent;
      if (!("id" in change)) continue;
      const row = rows.find(({ id }) => asPositiveInteger(id) === change.id);
      if (row) repeat(name, sent, { text: asRawText(row.text), emoji: asRecord(row.reactions).mine });
      // The message was asked for, and there is none.
      else if (frame.before_id === change.id + 1 && historyResultKey(frame) === chatKey) lost.delete(name);
    }
  }

  function onLogout(): void {
    unanswered.clear();
    lost.clear();
  }

  return { noteSent, noteAnswer, onDisconnect, onGreeted, onHistory, onLogout };
}

export type LostChanges = ReturnType<typeof createLostChanges>;
