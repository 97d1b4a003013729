/*
 * Cleans a user's list of hidden message ids and exports the means to share it.
 */
import type { HiddenMessageId } from "../../core/model/message";
import { asList, asPositiveInteger, asText } from "../../core/readers";
import { createFieldStore } from "./user-store";

const MAX_HIDDEN_MESSAGES = 2000;

export function normalizeHiddenMessages(value: unknown): HiddenMessageId[] {
  // An id is a positive integer or else a text; flatMap drops the empty list that stands for
  // neither.
  const ids = asList(value).flatMap((id) => asPositiveInteger(id) ?? (asText(id) || []));
  return [...new Set(ids)].slice(0, MAX_HIDDEN_MESSAGES);
}

export const { share: shareHiddenMessages } = createFieldStore({
  keyPrefix: "tolvira_hidden_messages_v1",
  version: 1,
  field: "ids",
  normalize: normalizeHiddenMessages,
});
