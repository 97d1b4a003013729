/*
 * Turns untyped frame fields into the message types of the app and works out which chat an event
 * belongs to. `readWireMessage` builds a whole line and uses the file and reference readers for
 * its nested parts. Optional fields that are missing or unusable are left out instead of being set
 * to undefined, so a line spread over an older one does not erase what that one knew.
 */
import { asFileName, asLongText, asMessageText, asName } from "../../../core/bounded-text";
import { dmKey, roomKey } from "../../../core/model/chat-target";
import { UNNAMED_FILE } from "../../../core/model/files";
import type { ChatMessage, FileAttachment, MessageReactions, MessageRef } from "../../../core/model/message";
import { nowSeconds } from "../../../core/platform/clock";
import { asNumber, asPositiveInteger, asRecord, asText, type UnknownRecord } from "../../../core/readers";
import { normalizeStoredReactions } from "../../../persistence/messages/stored-message";

/**
 * Compared strictly, so other spellings such as "YES" count as no.
 */
const YES_VALUES: readonly unknown[] = [true, 1, "1", "true", "yes"];

/**
 * Only the kind "file" is accepted. A missing name or size gets a fallback, while an empty file id
 * or type is left off.
 */
function normalizeFileAttachment(value: unknown): FileAttachment | null {
  const record = asRecord(value);
  if (record.kind !== "file") return null;
  const fileId = asName(record.file_id ?? record.fileId ?? record.id);
  const mime = asName(record.mime);
  return {
    kind: "file",
    name: asFileName(record.name) || UNNAMED_FILE,
    size: asNumber(record.size) ?? 0,
    ...(fileId && { fileId }),
    ...(mime && { mime }),
  };
}

/** Clients write a reference in camel case and the server in snake case; either may arrive. */
export function normalizeMessageRef(value: unknown): MessageRef | null {
  const record = asRecord(value);
  // `??` passes over only null and undefined. An `id` of 0 beside a valid `msg_id` therefore gives
  // no id at all.
  const id = asPositiveInteger(record.id ?? record.msg_id);
  const localId = asName(record.localId ?? record.local_id);
  const from = asName(record.from);
  // Blank text is dropped below, but the check alone trims: text with content keeps its outer
  // spaces.
  const text = asLongText(record.text);
  const attachment = normalizeFileAttachment(record.attachment);
  const viaBot = asName(record.via_bot ?? record.viaBot);
  const postAuthor = asName(record.post_author ?? record.postAuthor);
  const ref: MessageRef = {
    ...(id && { id }),
    ...(localId && { localId }),
    ...(from && { from }),
    ...(text.trim() && { text }),
    ...(attachment && { attachment }),
    ...(viaBot && { via_bot: viaBot }),
    ...(postAuthor && { post_author: postAuthor }),
    ...(YES_VALUES.includes(record.hidden_profile ?? record.hiddenProfile) && { hidden_profile: true }),
  };
  return Object.keys(ref).length > 0 ? ref : null;
}

export function normalizeReactions(value: unknown): MessageReactions | null {
  const { counts, mine } = asRecord(value);
  return normalizeStoredReactions({ counts, mine: asText(mine) && mine });
}

/** The fields that a live message and a history row have in common. */
export function readWireMessage(row: UnknownRecord, selfId: string | null): ChatMessage {
  const from = asText(row.from);
  const to = asText(row.to);
  const room = asText(row.room);
  const attachment = normalizeFileAttachment(row.attachment);
  const reply = normalizeMessageRef(row.reply);
  const forward = normalizeMessageRef(row.forward);
  // The time of an edit is read only when the row is marked as edited, so a stray stamp is
  // ignored.
  const editedTs = row.edited ? asNumber(row.edited_ts) : null;
  return {
    kind: from === selfId ? "out" : "in",
    id: asNumber(row.id),
    ts: asNumber(row.ts) || nowSeconds(),
    from,
    text: asMessageText(row.text),
    ...(to && { to }),
    ...(room && { room }),
    ...(attachment && { attachment }),
    ...(reply && { reply }),
    ...(forward && { forward }),
    ...(Boolean(row.edited) && { edited: true }),
    ...(editedTs && { edited_ts: editedTs }),
  };
}

/** The conversation of an event with `from`, `to` and `room`, as this user sees it; empty when it names none. */
export function chatKeyOfEvent(event: UnknownRecord, selfId: string | null): string {
  const room = asText(event.room);
  if (room) return roomKey(room);
  const from = asText(event.from);
  const peer = from === selfId ? asText(event.to) : from;
  return peer && dmKey(peer);
}
