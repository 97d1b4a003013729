import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry } from "../../core/model/composer";
import { type ChatMessage, type HiddenMessageId, serverMessageId } from "../../core/model/message";
import { withEntry, withoutEntry } from "../../core/records";
import { memoizeLast } from "../../core/same-inputs";
import { findEntry } from "../outbox/outbox-lines";
import { listOutbox, removeOutboxEntry } from "../outbox/outbox-records";
import { applyFileTransfersLocal, applyOutboxLocal } from "../stores/delivery-state";
import { normalizeHiddenMessages } from "../stores/hidden-messages";
import { isLineOfUpload } from "../stores/lasting-transfers";
import { withoutPinnedIds } from "../stores/pinned-messages";

/** What the user reads after deleting a message only here. It is untrue of one that then arrives all the same. */
export const DELETED_HERE = "Удалено у вас";

/**
 * Removes the transfer records of deleted lines whose files the server does not have. That calls off a file which still
 * waits to be sent. The record of a failed one would be useless: the user sends it again from its line.
 */
function withoutUnsentFiles(state: AppState, lines: readonly ChatMessage[]): AppState {
  const unsent = lines.filter((line) => serverMessageId(line) === null);
  const kept = state.fileTransfers.filter((transfer) => !unsent.some((line) => isLineOfUpload(line, transfer)));
  return kept.length === state.fileTransfers.length ? state : applyFileTransfersLocal(state, kept);
}

/** A message that the server has not named is known by its local id, or that of its file, which all tabs use. */
const hiddenIdOf = (line: ChatMessage): HiddenMessageId | undefined =>
  serverMessageId(line) ?? (line.attachment?.kind === "file" ? line.attachment.localId : line.localId);

/** Whoever deletes a message no longer wants to change it, also if the edit waits in a chat that is not open. */
export function withoutEditOf(state: AppState, ids: readonly number[]): AppState {
  const { editing } = state;
  const ended = Object.entries(state.waitingEdits).flatMap(([key, { id }]) => (ids.includes(id) ? key : []));
  const next = { ...state, waitingEdits: ended.reduce(withoutEntry, state.waitingEdits) };
  return editing && ids.includes(editing.id) ? { ...next, editing: null, input: editing.prevDraft } : next;
}

/**
 * The user deletes messages on this device only. Their pins go too, and their outbox entries: this is how a waiting
 * message is called off. The server still has the sent ones and will send them again with the history, so their ids are
 * remembered as hidden.
 */
export function withoutLines(state: AppState, chatKey: string, lines: readonly ChatMessage[]): AppState {
  const ids = lines.flatMap((line) => serverMessageId(line) ?? []);
  const kept = state.conversations[chatKey]?.filter((line) => !lines.includes(line));
  const removed = {
    ...withoutEditOf(state, ids),
    conversations: withEntry(state.conversations, chatKey, kept),
    hiddenMessages: normalizeHiddenMessages([...lines.map(hiddenIdOf), ...state.hiddenMessages]),
  };
  const unpinned = withoutPinnedIds(removed, chatKey, new Set(ids));
  const entries = lines.flatMap(({ localId }) => (localId && findEntry(state, { chatKey, localId })) || []);
  if (entries.length === 0) return withoutUnsentFiles(unpinned, lines);
  const outbox = entries.reduce((rest, { localId }) => removeOutboxEntry(rest, chatKey, localId), state.outbox);
  return withoutUnsentFiles(applyOutboxLocal(unpinned, outbox), lines);
}

/** The last set is kept, because a start filters thousands of chats by the same list. */
const asSet = memoizeLast((ids: readonly HiddenMessageId[]) => new Set<HiddenMessageId | undefined>(ids));

/** Whether the user has called off this message, in any tab. It must not come back from an outdated outbox. */
export function isCalledOff({ hiddenMessages }: AppState, { localId }: Pick<OutboxEntry, "localId">): boolean {
  return asSet(hiddenMessages).has(localId);
}

/**
 * The messages without those that the user has deleted on this device. Only for display: paging must count the deleted
 * ones too, or it would see a gap.
 */
export function withoutHidden({ hiddenMessages }: AppState, lines: ChatMessage[]): ChatMessage[] {
  if (hiddenMessages.length === 0) return lines;
  const hidden = asSet(hiddenMessages);
  const shown = lines.filter((line) => !hidden.has(hiddenIdOf(line)));
  return shown.length === lines.length ? lines : shown;
}

/** Another tab, or the time before a reload, has hidden these messages. Those that still waited will not be sent. */
export function withHiddenMessages(state: AppState, hiddenMessages: HiddenMessageId[]): AppState {
  const next = { ...state, hiddenMessages };
  const conversations = Object.entries(state.conversations).map(([key, lines]) => [key, withoutHidden(next, lines)]);
  const calledOff = listOutbox(state.outbox).filter((item) => isCalledOff(next, item));
  const outbox = calledOff.reduce((rest, item) => removeOutboxEntry(rest, item.chatKey, item.localId), state.outbox);
  const fileTransfers = state.fileTransfers.filter(({ id, localId }) => id || !asSet(hiddenMessages).has(localId));
  return { ...next, outbox, fileTransfers, conversations: Object.fromEntries(conversations) };
}
