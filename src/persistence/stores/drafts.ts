import type { ByChat } from "../../core/model/chat-target";
import { asRecord } from "../../core/readers";
import { withoutEntry } from "../../core/records";
import { readChatMap } from "./stored-keys";
import { createFieldStore } from "./user-store";

const MAX_DRAFTS = 60;

/** White space alone is no draft. Any other text is kept whole, even if it is too long to be sent. */
function normalizeDraftText(value: unknown): string | null {
  return typeof value === "string" && value.trim() ? value : null;
}

export function normalizeDrafts(value: unknown): ByChat<string> {
  return readChatMap(value, normalizeDraftText, MAX_DRAFTS);
}

/** Drafts are kept in the order of their last change, so that at the limit the stalest ones make room. */
export function keepNewestDrafts<Draft>(drafts: ByChat<Draft>): ByChat<Draft> {
  return Object.fromEntries(Object.entries(drafts).slice(-MAX_DRAFTS));
}

export function setDraft(drafts: ByChat<string>, key: string, text: string): ByChat<string> {
  const draft = normalizeDraftText(text);
  if (!key || drafts[key] === draft) return drafts;
  const others = withoutEntry(drafts, key);
  return draft === null ? others : keepNewestDrafts({ ...others, [key]: draft });
}

export const {
  load: loadDraftsForUser,
  save: saveDraftsForUser,
  share: shareDrafts,
} = createFieldStore({
  keyPrefix: "tolvira_chat_drafts_v1",
  version: 1,
  field: "drafts",
  normalize: (value) => normalizeDrafts(keepNewestDrafts(asRecord(value))),
});
