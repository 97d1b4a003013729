/*
 * Turns history answers into chat lines, cached pages, read marks and removals. `readPage` reads
 * each frame against the state from before the batch and works out its lines and the ids that are
 * gone. `applyHistoryResults` then starts the cache write, removes the gone messages, saves raised
 * marks and finally folds the pages, in the order of arrival, into the current state.
 */
import type { AppState } from "../../../core/model/app-state";
import type { ChatMessage, MessageStatus } from "../../../core/model/message";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { asFlag, type UnknownRecord } from "../../../core/readers";
import { withEntry } from "../../../core/records";
import { updateChats } from "../../../persistence/history/chat-slices";
import { type HistoryResult, NO_HISTORY, readHistoryResult } from "../../../persistence/history/history-result";
import { patchHistorySync } from "../../../persistence/history/history-sync";
import { reachesHeldLines, withServerPage } from "../../../persistence/history/merge-page";
import { provenUpTo } from "../../../persistence/history/whole-chat";
import { writeHistoryCachePages } from "../../../persistence/message-cache/history-cache";
import { settleRows } from "../../../persistence/outbox/match-rows";
import { raisedMark, saveLastReadForUser } from "../../../persistence/stores/last-read";
import { isLineOfUpload } from "../../../persistence/stores/lasting-transfers";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { removeDeletedMessages } from "./deleted-messages";
import { normalizeReactions, readWireMessage } from "./wire-message";

export const historyHandlers = {
  history_result: (frame, context) => applyHistoryResults([frame], context),
} satisfies FrameHandlers;

/** Applies answers that came one after another in a single update. */
export function applyHistoryResults(frames: readonly UnknownRecord[], context: FrameContext): void {
  const { selfId, lastRead } = context.state;
  const pages = frames.flatMap((frame) => readPage(frame, context) ?? []);
  if (pages.length === 0) return;
  // Started before the removals, which delete from the same cache. In the other order a write
  // could put back a row that was just deleted.
  void writeHistoryCachePages(selfId, pages);
  for (const { key, goneIds } of pages) removeDeletedMessages(context, key, goneIds);

  const marks = pages.reduce(withReadMark, lastRead);
  // `withReadMark` returns the same object when nothing rises, so comparing identity is enough to
  // skip the save.
  if (marks !== lastRead && selfId) saveLastReadForUser(selfId, marks);
  // The removals have already changed the store, so the pages are joined to the updater's `state`;
  // the lines in `context.state` may include removed ones.
  context.patch((state) => {
    const marked = marks === lastRead ? state : { ...state, lastRead: marks };
    return updateChats(
      marked,
      pages.map(({ key }) => key),
      (part) => pages.reduce(withPage, part),
    );
  });
}

function readPage(frame: UnknownRecord, { state, history }: FrameContext) {
  const answer = readHistoryResult(frame);
  if (!answer) return null;
  const { key, deletedIds } = answer;
  // Set before `answer` is handed on, since the calls below and the copy in `origin` all take it
  // from there.
  answer.isPassing = history.awaitsWholePage(key);
  const held = state.conversations[key] ?? [];
  // Noted before `withLiveChanges` runs, so that it can take these deletions into account for the
  // same page.
  history.noteDeletions(deletedIds);
  const lines = history.withLiveChanges(answer, readRows(answer, state.selfId));
  const provenId = provenUpTo(held, answer, history.heldUpTo(key));
  const goneIds = [...deletedIds, ...missingIds(state, held, lines, provenId)];
  return { key, answer, lines, goneIds, origin: { ...answer, provenUpTo: provenId } };
}

type Page = NonNullable<ReturnType<typeof readPage>>;

function withReadMark(lastRead: AppState["lastRead"], { key, answer: { room, readUpToId } }: Page) {
  // Only rooms have a mark here, and an absent id counts as 0.
  const mark = room && raisedMark(lastRead[key], readUpToId ?? 0);
  return mark ? withEntry(lastRead, key, mark) : lastRead;
}

function withPage(state: AppState, { key, answer, lines }: Page): AppState {
  // An answer for the open chat disproves a notice that there is no history, so that notice is
  // cleared; any other status stays.
  const isRefuted = key === selectedConversationKey(state) && state.status.startsWith(NO_HISTORY);
  const status = isRefuted ? "" : state.status;
  // Settling comes first, so that a waiting local line can take its server id before the page is
  // merged. Otherwise the same message could stand there twice.
  return withRows(settleRows({ ...state, status }, key, lines), answer, lines);
}

/** A file that is still being uploaded is not missing: the server may list it only once it has the whole of it. */
function missingIds({ fileTransfers }: AppState, held: ChatMessage[], rows: ChatMessage[], provenId: number | null) {
  const known = new Set(rows.map(({ id }) => id));
  const uploads = fileTransfers.filter(({ status }) => status === "uploading");
  const missing = held.filter((line) => !known.has(line.id) && !uploads.some((upload) => isLineOfUpload(line, upload)));
  return missing.flatMap(({ id }) => (id && id <= (provenId ?? 0) ? id : []));
}

function readRows({ rows, room }: HistoryResult, selfId: string | null): ChatMessage[] {
  return rows.flatMap((row) => {
    const reactions = normalizeReactions(row.reactions);
    // The frame's room replaces the row's own. Reactions are set only if there are any to set.
    const line = { ...readWireMessage(room ? { ...row, room } : row, selfId), ...(reactions && { reactions }) };
    if (!line.from) return [];
    // Only the user's own messages in direct chats carry a delivery mark.
    const hasStatus = line.kind === "out" && !line.room && typeof line.id === "number";
    return hasStatus ? { ...line, status: deliveryStatusOf(row) } : line;
  });
}

function deliveryStatusOf({ read, delivered }: UnknownRecord): MessageStatus {
  if (asFlag(read)) return "read";
  return asFlag(delivered) ? "sent" : "queued";
}

/**
 * Joins a page with the chat's messages. An older page is only kept in the cache if its chat is not open, or if there
 * would be a gap between the page and the chat's oldest line.
 */
function withRows(state: AppState, answer: HistoryResult, rows: ChatMessage[]): AppState {
  const { key, beforeId, preview } = answer;
  // If the oldest held line is 10, a page before 10 joins it in the open chat, while a page before
  // 3 does not. Pages without a lower bound and previews are merged in any chat.
  const isWanted =
    preview || !beforeId || (key === selectedConversationKey(state) && reachesHeldLines(state, key, beforeId));
  if (isWanted) return withServerPage(state, answer, rows);
  // The page is not shown, but its request is over, so the loading flag must still be cleared.
  return state.historyLoading[key] ? patchHistorySync(state, key, { loading: false }) : state;
}
