import type { AppState } from "../../../core/model/app-state";
import type { ChatMessage, MessageStatus } from "../../../core/model/message";
import { selectedConversationKey } from "../../../core/model/state/conversation-keys";
import { asFlag, type UnknownRecord } from "../../../core/readers";
import { withEntry } from "../../../core/records";
import { type HistoryResult, readHistoryResult } from "../../../persistence/history/history-result";
import { patchHistorySync } from "../../../persistence/history/history-sync";
import { reachesHeldLines, withServerPage } from "../../../persistence/history/merge-page";
import { provenUpTo } from "../../../persistence/history/whole-chat";
import { writeHistoryCachePage } from "../../../persistence/message-cache/history-cache";
import { withoutHidden } from "../../../persistence/messages/local-removal";
import { settleRows } from "../../../persistence/outbox/match-rows";
import { raisedMark, saveLastReadForUser } from "../../../persistence/stores/last-read";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { removeDeletedMessages } from "./deleted-messages";
import { normalizeReactions, readWireMessage } from "./wire-message";

export const historyHandlers = { history_result: applyHistoryResult } satisfies FrameHandlers;

function applyHistoryResult(frame: UnknownRecord, context: FrameContext): void {
  const answer = readHistoryResult(frame);
  if (!answer) return;
  const { key, room, readUpToId, deletedIds } = answer;
  const { selfId, lastRead, conversations } = context.state;
  const rows = readRows(answer, selfId);
  const held = conversations[key] ?? [];
  const provenId = provenUpTo(held, answer, context.heldUpTo(key));
  void writeHistoryCachePage(selfId, key, rows, { ...answer, provenUpTo: provenId });
  removeDeletedMessages(context, key, [...deletedIds, ...missingIds(held, rows, provenId)]);

  const mark = room && raisedMark(lastRead[key], readUpToId ?? 0);
  const marks = mark && withEntry(lastRead, key, mark);
  if (marks && selfId) saveLastReadForUser(selfId, marks);
  context.patch((state) =>
    withRows(
      { ...settleRows(state, key, withoutHidden(state, rows)), ...(marks && { lastRead: marks }) },
      answer,
      rows,
    ),
  );
}

function missingIds(held: ChatMessage[], rows: ChatMessage[], provenId: number | null): number[] {
  const known = new Set(rows.map(({ id }) => id));
  return held.flatMap(({ id }) => (id && id <= (provenId ?? 0) && !known.has(id) ? id : []));
}

function readRows({ rows, room, deletedIds }: HistoryResult, selfId: string | null): ChatMessage[] {
  const deleted = new Set<unknown>(deletedIds);
  return rows.flatMap((row) => {
    const reactions = normalizeReactions(row.reactions);
    const line = { ...readWireMessage(room ? { ...row, room } : row, selfId), ...(reactions && { reactions }) };
    if (!line.from || deleted.has(line.id)) return [];
    const hasStatus = line.kind === "out" && !line.room && typeof line.id === "number";
    return hasStatus ? { ...line, status: deliveryStatusOf(row) } : line;
  });
}

function deliveryStatusOf({ read, delivered }: UnknownRecord): MessageStatus {
  if (asFlag(read)) return "read";
  return asFlag(delivered) ? "sent" : "queued";
}

/** An older page stays in the cache alone when its chat is not open, or no longer reaches down to it. */
function withRows(state: AppState, answer: HistoryResult, rows: ChatMessage[]): AppState {
  const { key, beforeId, preview } = answer;
  const isWanted =
    preview || !beforeId || (key === selectedConversationKey(state) && reachesHeldLines(state, key, beforeId));
  if (isWanted) return withServerPage(state, answer, rows);
  return state.historyLoading[key] ? patchHistorySync(state, key, { loading: false }) : state;
}
