/*
 * Turns values of unknown shape into chat lines. normalizeStoredMessage first decides by kind,
 * time and sender whether a value is a line at all, and then has the attachment, the references
 * and the reactions read by functions that give null for what they can't use. Spreading a null or
 * false adds nothing, so such a field is left out while the rest of the line survives. The result
 * is built anew from named fields: a field that is added to ChatMessage is lost here until it is
 * read too.
 */
import { asFileName, asLongText, asMessageText, asName } from "../../core/bounded-text";
import type { ActionPayload } from "../../core/model/action-payload";
import {
  type ChatMessage,
  MESSAGE_STATUSES,
  type MessageAttachment,
  type MessageReactions,
  type MessageRef,
} from "../../core/model/message";
import {
  asList,
  asNumber,
  asOneOf,
  asPositiveInteger,
  asRawText,
  asRecord,
  asText,
  isRecord,
  type UnknownRecord,
} from "../../core/readers";
import { compareByTime } from "./merge-messages";

/** A numeric text does not count here: these fields are stored as numbers or not at all. */
function isFiniteNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}

/**
 * Null is kept apart from an absent id, so a reference of { id: null } still counts as one.
 */
function idField({ id }: UnknownRecord): { id?: number | null } {
  return id === null || isFiniteNumber(id) ? { id } : {};
}

/** The named fields that hold a text, trimmed; the others stay absent. */
function textFields<Name extends string>(record: UnknownRecord, names: readonly Name[], read = asText) {
  const fields: Partial<Record<Name, string>> = {};
  for (const name of names) {
    const text = read(record[name]);
    // An empty text is treated as absent.
    if (text) fields[name] = text;
  }
  return fields;
}

function readActionPayload(payload: UnknownRecord): ActionPayload {
  const { kind } = payload;
  const optional = (name: string) => asLongText(payload[name]).trim() || null;
  const from = asText(payload.from);
  // The second spelling is read only if the first is absent or null.
  const groupId = asText(payload.groupId ?? payload.group_id);
  // What is missing here becomes null and is not left out, unlike the optional fields of a line.
  const room = { from, name: asName(payload.name) || null, handle: asName(payload.handle) || null };
  const invite = { ...room, description: optional("description"), rules: optional("rules") };
  switch (kind) {
    case "auth_in":
    case "auth_out":
      return { kind, peer: asText(payload.peer) };
    case "group_invite":
      return { kind, groupId, ...invite };
    case "board_invite":
      return { kind, boardId: asText(payload.boardId ?? payload.board_id), ...invite };
    case "group_join_request":
      // This sender has to come after the spread, which brings one of its own. The peer is used
      // when that one is empty.
      return { kind, groupId, ...room, from: from || asText(payload.peer) };
    case "file_offer":
      return { kind, fileId: asText(payload.fileId), from, room: optional("room") };
    default:
      // The line keeps an attachment of this kind, but openRequestOf finds no request in it.
      return { kind: "unknown" };
  }
}

function normalizeStoredAttachment(value: unknown): MessageAttachment | null {
  const record = asRecord(value);
  if (record.kind === "action") {
    return isRecord(record.payload) ? { kind: "action", payload: readActionPayload(record.payload) } : null;
  }
  const name = asFileName(record.name);
  // A file without a usable name is dropped, while a missing size only becomes 0.
  if (record.kind !== "file" || !name) return null;
  return {
    kind: "file",
    name,
    size: asNumber(record.size) ?? 0,
    ...textFields(record, ["fileId", "localId"], asRawText),
    ...textFields(record, ["mime"], asName),
  };
}

function normalizeStoredMessageRef(value: unknown): MessageRef | null {
  if (!isRecord(value)) return null;
  const attachment = normalizeStoredAttachment(value.attachment);
  const ref: MessageRef = {
    ...idField(value),
    ...textFields(value, ["localId", "from", "via_bot", "post_author"], asName),
    ...textFields(value, ["text"], asLongText),
    ...(attachment && { attachment }),
    ...(value.hidden_profile === true && { hidden_profile: true }),
  };
  // Null for a reference in which nothing was readable, so that {} does not make a line look like
  // a reply or a forward.
  return Object.keys(ref).length > 0 ? ref : null;
}

export function normalizeStoredReactions(value: unknown): MessageReactions | null {
  if (!isRecord(value) || !isRecord(value.counts)) return null;
  // A count that can't be read becomes 0, and the filter then removes it together with entries
  // that have no name.
  const counts = Object.entries(value.counts)
    .map(([emoji, count]) => [asName(emoji), asPositiveInteger(count) ?? 0] as const)
    .filter(([emoji, count]) => emoji && count);
  const mine = asRawText(value.mine);
  // The user's own reaction is enough to keep the record, even with no counts left.
  if (counts.length === 0 && !mine) return null;
  // If two names become equal by trimming, the later count wins.
  return { counts: Object.fromEntries(counts), ...(mine && { mine }) };
}

/** Accepts a stored or relayed copy of a line, keeping only the known fields that hold something. */
export function normalizeStoredMessage(value: unknown): ChatMessage | null {
  const record = asRecord(value);
  const kind = asOneOf(record.kind, ["in", "out", "sys"]);
  const ts = asNumber(record.ts) ?? 0;
  const from = asRawText(record.from);
  // A time that can't be read has become 0 and is refused here with the other times that are not
  // positive. Only a system line may lack a sender.
  if (!kind || ts <= 0 || (!from && kind !== "sys")) return null;

  const status = asOneOf(record.status, MESSAGE_STATUSES);
  const attachment = normalizeStoredAttachment(record.attachment);
  const reply = normalizeStoredMessageRef(record.reply);
  const forward = normalizeStoredMessageRef(record.forward);
  const reactions = normalizeStoredReactions(record.reactions);
  return {
    kind,
    ts,
    from,
    text: asMessageText(record.text),
    ...textFields(record, ["to", "room", "localId"]),
    ...idField(record),
    ...(status && { status }),
    ...(record.edited === true && { edited: true }),
    ...(isFiniteNumber(record.edited_ts) && { edited_ts: record.edited_ts }),
    ...(attachment && { attachment }),
    ...(reply && { reply }),
    ...(forward && { forward }),
    ...(reactions && { reactions }),
    ...(record.whenOnline === true && { whenOnline: true }),
    ...(isFiniteNumber(record.scheduleAt) && { scheduleAt: record.scheduleAt }),
  };
}

/** The valid lines of a stored list, oldest first. */
export function normalizeStoredMessageList(value: unknown): ChatMessage[] {
  // Lines of the same time are ordered by server id and then by local id. The sort works on the
  // new list that the filter made, so the stored value is not reordered.
  return asList(value)
    .map(normalizeStoredMessage)
    .filter((line) => line !== null)
    .sort(compareByTime);
}
