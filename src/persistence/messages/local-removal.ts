import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry } from "../../core/model/composer";
import { type ChatMessage, type HiddenMessageId, serverMessageId } from "../../core/model/message";
import { withEntry } from "../../core/records";
import { memoizeLast } from "../../core/same-inputs";
import { listOutbox, removeOutboxEntry } from "../outbox/outbox-records";
import { applyFileTransfersLocal, applyOutboxLocal } from "../stores/delivery-state";
import { normalizeHiddenMessages } from "../stores/hidden-messages";
import { isLineOfUpload } from "../stores/lasting-transfers";
import { withoutPinnedIds } from "../stores/pinned-messages";

/** A file that waits for its turn is called off with its record, and a failed one cannot be sent again without its line. */
function withoutUnsentFiles(state: AppState, lines: readonly ChatMessage[]): AppState {
  const unsent = lines.filter((line) => serverMessageId(line) === null);
  const kept = state.fileTransfers.filter((transfer) => !unsent.some((line) => isLineOfUpload(line, transfer)));
  return kept.length === state.fileTransfers.length ? state : applyFileTransfersLocal(state, kept);
}

/** A text that waits is known by its local id, under which all tabs hold it. */
function hiddenIdOf(line: ChatMessage): HiddenMessageId | [] {
  return serverMessageId(line) ?? ((!line.attachment && line.localId) || []);
}

/**
 * The user deletes messages for himself alone. The lines take their pins with them, and their outbox entries: this is
 * how a waiting message is called off. The server still has the others, and will send them again with the history.
 */
export function withoutLines(state: AppState, chatKey: string, lines: readonly ChatMessage[]): AppState {
  const ids = lines.flatMap((line) => serverMessageId(line) ?? []);
  const kept = state.conversations[chatKey]?.filter((line) => !lines.includes(line));
  const removed = {
    ...state,
    conversations: withEntry(state.conversations, chatKey, kept),
    hiddenMessages: normalizeHiddenMessages([...lines.flatMap(hiddenIdOf), ...state.hiddenMessages]),
  };
  const unpinned = withoutPinnedIds(removed, chatKey, new Set(ids));
  const outbox = lines.reduce((rest, { localId }) => removeOutboxEntry(rest, chatKey, localId ?? ""), state.outbox);
  return withoutUnsentFiles(outbox === state.outbox ? unpinned : applyOutboxLocal(unpinned, outbox), lines);
}

/** A start asks for every chat. */
const asSet = memoizeLast((ids: readonly HiddenMessageId[]) => new Set<HiddenMessageId | undefined>(ids));

/** Whether the user has called off this message, in any tab. It must not come back from an outdated outbox. */
export function isCalledOff({ hiddenMessages }: AppState, { localId }: OutboxEntry): boolean {
  return asSet(hiddenMessages).has(localId);
}

/** Rows from the server or a cache, without those that the user has deleted for himself. Paging goes by all of them. */
export function withoutHidden({ hiddenMessages }: AppState, lines: ChatMessage[]): ChatMessage[] {
  if (hiddenMessages.length === 0) return lines;
  const hidden = asSet(hiddenMessages);
  const shown = lines.filter(({ id, localId }) => !hidden.has(id ?? localId));
  return shown.length === lines.length ? lines : shown;
}

/** Another tab, or the time before a reload, has hidden these messages. Those that still waited will not be sent. */
export function withHiddenMessages(state: AppState, hiddenMessages: HiddenMessageId[]): AppState {
  const next = { ...state, hiddenMessages };
  const conversations = Object.entries(state.conversations).map(([key, lines]) => [key, withoutHidden(next, lines)]);
  const calledOff = listOutbox(state.outbox).filter((item) => isCalledOff(next, item));
  const outbox = calledOff.reduce((rest, item) => removeOutboxEntry(rest, item.chatKey, item.localId), state.outbox);
  return { ...next, outbox, conversations: Object.fromEntries(conversations) };
}
