import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import type { OutboxMap } from "../../core/model/composer";
import type { FileTransfer } from "../../core/model/files";
import type { ChatMessage } from "../../core/model/message";
import { type SourceOptions, stampFromSource, stampLocalChange } from "../../core/model/state/sync-stamps";
import type { DeliverySync, SyncStatus } from "../../core/model/sync-status";
import { withEntry } from "../../core/records";
import { isToBeWritten } from "../outbox/message-stage";
import { normalizeOutbox } from "../outbox/outbox-records";
import { keepNewestDrafts, normalizeDrafts } from "./drafts";
import { normalizeRuntimeTransfers } from "./file-transfers";
import { isLastingTransfer } from "./lasting-transfers";

/**
 * Builds the two reducers that change a part of the state, such as the outbox: one for a value from the server or the
 * device's storage, and one for a change made in this tab. Each notes when and whence the value came.
 */
function createSliceReducers<Value>(
  slice: keyof DeliverySync,
  install: (state: AppState, value: Value) => Partial<AppState>,
) {
  function apply(state: AppState, value: Value, status: SyncStatus): AppState {
    return { ...state, ...install(state, value), deliverySync: { ...state.deliverySync, [slice]: status } };
  }

  return {
    fromSource: (state: AppState, value: Value, options?: SourceOptions) =>
      apply(state, value, stampFromSource(state.deliverySync[slice], options)),
    local: (state: AppState, value: Value) => apply(state, value, stampLocalChange(state.deliverySync[slice])),
  };
}

/** A waiting message that did not fit into the outbox will never be sent, so its line must say so. */
function failDroppedLines(conversations: ByChat<ChatMessage[]>, wanted: OutboxMap, kept: OutboxMap) {
  let result = conversations;
  for (const [key, entries] of Object.entries(wanted)) {
    const dropped = new Set<string | undefined>(entries.filter(isToBeWritten).map(({ localId }) => localId));
    for (const entry of kept[key] ?? []) dropped.delete(entry.localId);
    if (dropped.size === 0) continue;
    const fail = (line: ChatMessage): ChatMessage =>
      dropped.has(line.localId) && !line.id ? { ...line, status: "error" } : line;
    result = withEntry(result, key, result[key]?.map(fail));
  }
  return result;
}

export const { fromSource: applyDraftsFromSource, local: applyDraftsLocal } = createSliceReducers(
  "drafts",
  (_, drafts: ByChat<string>) => ({ drafts: normalizeDrafts(keepNewestDrafts(drafts)) }),
);

export const { fromSource: applyFileTransfersFromSource, local: applyFileTransfersLocal } = createSliceReducers(
  "fileTransfers",
  (state, transfers: FileTransfer[]) => ({
    fileTransfers: normalizeRuntimeTransfers(transfers, (transfer) => isLastingTransfer(state, transfer)),
  }),
);

export const { fromSource: applyOutboxFromSource, local: applyOutboxLocal } = createSliceReducers(
  "outbox",
  (state, wanted: OutboxMap) => {
    const outbox = normalizeOutbox(wanted);
    return { outbox, conversations: failDroppedLines(state.conversations, wanted, outbox) };
  },
);
