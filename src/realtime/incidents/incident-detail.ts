/*
 * Prepares the details of an incident report: bounds what the caller passed, adds where the user
 * was, and derives a text by which repeats are recognised. The steps build on each other in that
 * order, since the signature reads the conversation key that the context may have supplied. The
 * context is added after the bounding, so its fields come on top of `MAX_FIELDS`.
 */
import type { AppState } from "../../core/model/app-state";
import { conversationKey } from "../../core/model/chat-target";
import type { IncidentDetail, IncidentValue } from "../../core/model/frames/account-frames";
import { asText } from "../../core/readers";

const MAX_FIELDS = 24;
const MAX_LIST_ITEMS = 8;
const MAX_TEXT_LENGTH = 240;
const SIGNATURE_FIELDS = ["file_id", "message_id", "conversation_key", "mode", "reason"];

export function sanitizeIncidentText(text: string): string {
  return text.trim().slice(0, MAX_TEXT_LENGTH);
}

/** Undefined for a value that cannot be kept, such as a record. */
function sanitizeIncidentValue(value: unknown): IncidentValue | undefined {
  if (value === null || typeof value === "boolean") return value;
  // NaN and the infinities have no form in JSON, so they become null here.
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  if (typeof value === "string") return sanitizeIncidentText(value) || null;
  if (!Array.isArray(value)) return undefined;
  // The cut comes before the filter: a record among the first eight items uses up a place,
  // although it is then dropped.
  const items = value.slice(0, MAX_LIST_ITEMS).map(sanitizeIncidentValue);
  const kept = items.filter((item) => item !== undefined);
  return kept.length ? kept : null;
}

export function sanitizeIncidentDetail(detail: Record<string, unknown>): IncidentDetail {
  const fields = Object.entries(detail).flatMap(([rawKey, rawValue]) => {
    const key = sanitizeIncidentText(rawKey);
    const value = sanitizeIncidentValue(rawValue);
    return key && value !== undefined ? [[key, value] as const] : [];
  });
  // Only fields that were kept count towards the limit.
  return Object.fromEntries(fields.slice(0, MAX_FIELDS));
}

/** Adds where the user was, unless the reporter has said so itself. */
export function withIncidentContext(detail: IncidentDetail, state: AppState): IncidentDetail {
  const { selected, page, conn, netLeader } = state;
  const context: IncidentDetail = {
    ...(selected && {
      conversation_key: conversationKey(selected),
      selected_kind: selected.kind,
      selected_id: selected.id,
    }),
    page,
    conn,
    net_leader: netLeader,
    visibility: document.visibilityState,
  };
  // The test is for truthiness, so a null, false, zero or empty value from the reporter gives way
  // to the context.
  return { ...detail, ...Object.fromEntries(Object.entries(context).filter(([key]) => !detail[key])) };
}

/**
 * Empty parts are left out: kind "x" with only a conversation key and the reason "slow" gives "x",
 * the key and "slow", joined by bars.
 */
export function incidentSignature(kind: string, detail: IncidentDetail): string {
  const parts = [
    kind,
    ...SIGNATURE_FIELDS.map((field) => asText(detail[field])),
    detail.final_failure === true && "final",
  ];
  return parts.filter(Boolean).join("|");
}
