import { type MessageChange, traitsOf } from "../../core/model/frames/frame-traits";
import type { GatewayMessage, OutgoingFrame } from "../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../core/model/message";
import { asList, asPositiveInteger, asRawText, asRecord, asText, type UnknownRecord } from "../../core/readers";
import type { Store } from "../../core/store";

interface SentChange {
  chatKey: string;
  change: MessageChange;
  /** What the message said beforehand, in the part that is being changed. */
  before: string;
}

function isChange(frame: OutgoingFrame): frame is MessageChange {
  return traitsOf(frame).confirmedBy !== undefined;
}

/** The part of a message that the request changes. */
function changedPart({ type }: MessageChange, text: string, ownReaction: string): string {
  switch (type) {
    case "message_edit":
      return text;
    case "reaction_set":
      return ownReaction;
    case "message_delete":
      // Only whether the message exists counts.
      return "";
  }
}

const partOfLine = (change: MessageChange, line: ChatMessage) =>
  changedPart(change, line.text, line.reactions?.mine ?? "");
const partOfRow = (change: MessageChange, row: UnknownRecord) =>
  changedPart(change, asRawText(row.text), asText(asRecord(row.reactions).mine));

/**
 * Repeats edits, deletions and reactions that were lost with the connection. When no answer has come, either the
 * request was lost or only its answer. The history that comes after the next sign-in tells which: if the message is
 * still as it was before the request, the request is sent again.
 */
export function createLostChanges(store: Store, send: (change: MessageChange) => void) {
  const unanswered = new Map<string, SentChange>();
  let lost = new Map<string, SentChange>();
  const nameOf = (answerType: unknown, id: unknown) => `${answerType}:${id}`;

  function noteSent(frame: OutgoingFrame): void {
    if (!isChange(frame)) return;
    const name = nameOf(traitsOf(frame).confirmedBy, frame.id);
    // A file that was called off before the server had named its message has no line any more.
    if (frame.type === "message_delete") unanswered.set(name, { chatKey: "", change: frame, before: "" });
    for (const [chatKey, lines] of Object.entries(store.get().conversations)) {
      const line = lines.find(({ id }) => id === frame.id);
      if (line) unanswered.set(name, { chatKey, change: frame, before: partOfLine(frame, line) });
    }
    // Repeated after this newer change, the lost one would undo it.
    lost.delete(name);
  }

  /** Answers the change that the server refuses with this frame. */
  function noteAnswer(frame: GatewayMessage): SentChange | undefined {
    if (unanswered.size === 0) return;
    const isOthers = frame.type === "reaction_update" && asText(frame.user) !== store.get().selfId;
    // A refusal does not name its message. The server answers in order, so it refuses the oldest change of that kind.
    const name = frame.id
      ? nameOf(frame.type, frame.id)
      : [...unanswered.keys()].find((key) => key.startsWith(nameOf(frame.type, "")));
    if (!name || isOthers) return;
    const answered = unanswered.get(name);
    unanswered.delete(name);
    return frame.ok === false ? answered : undefined;
  }

  function onDisconnect(): void {
    if (unanswered.size === 0) return;
    lost = new Map([...lost, ...unanswered]);
    unanswered.clear();
  }

  function onHistory(frame: GatewayMessage): void {
    if (lost.size === 0) return;
    for (const row of asList(frame.rows).map(asRecord)) {
      for (const [name, { change, before }] of lost) {
        if (change.id !== asPositiveInteger(row.id)) continue;
        lost.delete(name);
        if (partOfRow(change, row) === before) send(change);
      }
    }
  }

  function onLogout(): void {
    unanswered.clear();
    lost.clear();
  }

  return { noteSent, noteAnswer, onDisconnect, onHistory, onLogout };
}
