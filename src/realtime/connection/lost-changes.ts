import type { FrameOf, GatewayMessage, Send } from "../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../core/model/message";
import { asList, asPositiveInteger, asRawText, asRecord, asText, type UnknownRecord } from "../../core/readers";
import type { Store } from "../../core/store";

type Change = FrameOf<"message_edit" | "message_delete" | "reaction_set">;

interface SentChange {
  chatKey: string;
  change: Change;
  /** What the message said beforehand, in the part that is being changed. */
  before: string;
}

const ANSWER_TYPES = {
  message_edit: "message_edited",
  message_delete: "message_deleted",
  reaction_set: "reaction_update",
} as const;

function isChange(frame: Parameters<Send>[0]): frame is Change {
  return frame.type in ANSWER_TYPES;
}

/**
 * The part of a message that the request changes. For a deletion it is empty: only whether the message exists counts.
 */
function changedPart({ type }: Change, text: string, ownReaction: string): string {
  if (type === "message_delete") return "";
  return type === "message_edit" ? text : ownReaction;
}

const partOfLine = (change: Change, line: ChatMessage) => changedPart(change, line.text, line.reactions?.mine ?? "");
const partOfRow = (change: Change, row: UnknownRecord) =>
  changedPart(change, asRawText(row.text), asText(asRecord(row.reactions).mine));

/**
 * Repeats edits, deletions and reactions that were lost with the connection. When no answer has come, either the
 * request was lost or only its answer. The history that comes after the next sign-in tells which: if the message is
 * still as it was before the request, the request is sent again.
 */
export function createLostChanges(store: Store, sendFrame: Send) {
  const unanswered = new Map<string, SentChange>();
  let lost = new Map<string, SentChange>();
  const nameOf = (type: string, id: unknown) => `${type}:${id}`;

  const send: Send = (frame, tag) => {
    const isSent = sendFrame(frame, tag);
    if (isSent && isChange(frame)) {
      const name = nameOf(ANSWER_TYPES[frame.type], frame.id);
      for (const [chatKey, lines] of Object.entries(store.get().conversations)) {
        const line = lines.find(({ id }) => id === frame.id);
        if (line) unanswered.set(name, { chatKey, change: frame, before: partOfLine(frame, line) });
      }
      // Repeated after this newer change, the lost one would undo it.
      lost.delete(name);
    }
    return isSent;
  };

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
      for (const type of Object.values(ANSWER_TYPES)) {
        const name = nameOf(type, asPositiveInteger(row.id));
        const found = lost.get(name);
        lost.delete(name);
        if (found && partOfRow(found.change, row) === found.before) send(found.change);
      }
    }
  }

  function onLogout(): void {
    unanswered.clear();
    lost.clear();
  }

  return { send, noteAnswer, onDisconnect, onHistory, onLogout };
}
