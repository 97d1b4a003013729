/** Frames are recorded by a list of allowed fields. That list alone keeps passwords and tokens out of reports. */
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asFlag, asInteger, asList, asNumber, asRecord, asText, type UnknownRecord } from "../../../core/readers";
import { redactDebugUrl, truncateText, withoutBlanks } from "../debug-values";

const DETAILED_PREFIX = /^(file|PWA)_/;
const DETAILED_TYPES = new Set([
  "auth",
  "auth_fail",
  "error",
  "send",
  "message_delete",
  "message_read",
  "message_delivered_to_device",
  "history",
  "history_result",
  "reaction_set",
  "avatar_get",
  "profile_get",
  "board_list",
  "group_list",
  "prefs_set",
  "search",
  "update_check",
  "update_required",
  "client_update",
]);
const PLAIN_FIELDS = ["text", "content", "version", "payload", "query", "query_id", "body", "state", "target"];
const HISTORY_BOUNDS = ["before_id", "since_id", "read_up_to_id"];
const MAX_COUNTED_KEYS = 64;
const MAX_COUNTED_FILES = 180;
const FILE_SAMPLE_SIZE = 8;

const shortText = (value: unknown, limit?: number) => truncateText(asText(value), limit);

function commonFields(frame: GatewayMessage): UnknownRecord {
  const keyCount = Object.values(frame).filter((value) => value !== undefined).length;
  return {
    type: frame.type,
    file_id: shortText(frame.file_id ?? frame.fileId),
    id: asInteger(frame.id),
    room: shortText(frame.room ?? frame.room_id),
    peer: shortText(frame.peer ?? frame.from ?? frame.to),
    transport: shortText(frame.transport),
    reason: shortText(frame.reason, 240),
    status: shortText(frame.status),
    mime: shortText(frame.mime, 100),
    url: redactDebugUrl(asText(frame.url)),
    thumb_url: redactDebugUrl(asText(frame.thumb_url)),
    key_count: Math.min(keyCount, MAX_COUNTED_KEYS),
  };
}

function plainValue(value: unknown): unknown {
  if (typeof value === "string") return truncateText(value, 200);
  return typeof value === "boolean" ? value : asNumber(value);
}

function describeAttachedFile(row: unknown) {
  const { kind, fileId, file_id, name, mime, size } = asRecord(asRecord(row).attachment);
  const id = shortText(fileId ?? file_id);
  if (kind !== "file" || !id) return [];
  return [{ file_id: id, name: shortText(name, 80), mime: shortText(mime, 80) || null, size: asNumber(size) ?? 0 }];
}

function historyFields(frame: GatewayMessage): UnknownRecord {
  const rows = asList(frame.rows);
  const files = rows.flatMap(describeAttachedFile).slice(0, MAX_COUNTED_FILES);
  const missingMime = files.filter(({ mime }) => !mime).length;
  const bounds = HISTORY_BOUNDS.filter((name) => name in frame).map((name) => [name, asNumber(frame[name]) ?? 0]);
  return {
    messages: rows.length,
    ...("has_more" in frame && { has_more: asFlag(frame.has_more) }),
    ...(files.length > 0 && {
      file_attachments: { total: files.length, missing_mime: missingMime, sample: files.slice(0, FILE_SAMPLE_SIZE) },
    }),
    ...Object.fromEntries(bounds),
    ...(asFlag(frame.preview) && { preview: true }),
  };
}

export function summarizeGatewayMessage(frame: GatewayMessage): UnknownRecord {
  const { type } = frame;
  if (!DETAILED_TYPES.has(type) && !DETAILED_PREFIX.test(type)) return { type };
  return withoutBlanks({
    ...commonFields(frame),
    ...(type === "history_result" && historyFields(frame)),
    ...(type === "error" && {
      code: shortText(frame.code, 80),
      message: shortText(frame.message || frame.detail, 380),
    }),
    ...Object.fromEntries(PLAIN_FIELDS.map((name) => [name, plainValue(frame[name])])),
  });
}
