import type { AppState } from "../../core/model/app-state";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { withEntry } from "../../core/records";
import { removeOutboxEntry } from "../outbox/outbox-records";
import { applyOutboxLocal } from "../stores/delivery-state";
import { withoutPinnedIds } from "../stores/pinned-messages";

/** The lines take their pins with them, and their outbox entries: this is how a waiting message is called off. */
export function withoutLines(state: AppState, chatKey: string, lines: readonly ChatMessage[]): AppState {
  const kept = state.conversations[chatKey]?.filter((line) => !lines.includes(line));
  const removed = { ...state, conversations: withEntry(state.conversations, chatKey, kept) };
  const unpinned = withoutPinnedIds(removed, chatKey, new Set(lines.flatMap((line) => serverMessageId(line) ?? [])));
  const outbox = lines.reduce((rest, { localId }) => removeOutboxEntry(rest, chatKey, localId ?? ""), state.outbox);
  return outbox === state.outbox ? unpinned : applyOutboxLocal(unpinned, outbox);
}
