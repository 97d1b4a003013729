import type { AppState } from "../../../core/model/app-state";
import { type ChatMessage, fileOf } from "../../../core/model/message";
import { releaseObjectUrl } from "../../../core/platform/object-urls";
import { withoutEntry } from "../../../core/records";
import { thumbCacheId } from "../../../persistence/file-cache/blob-shelf";
import { deleteCachedFileBlob } from "../../../persistence/file-cache/cache-removal";
import { deleteCachedMessages } from "../../../persistence/message-cache/history-cache";
import { applyFileTransfersFromSource } from "../../../persistence/stores/delivery-state";
import { withoutPinnedIds } from "../../../persistence/stores/pinned-messages";
import type { FrameContext } from "../frame-handlers";

function fileIdsOf(lines: readonly ChatMessage[]): string[] {
  return lines.flatMap((line) => fileOf(line)?.fileId ?? []);
}

/** The files of the removed lines that no remaining line shows. */
function orphanedFileIds(removed: readonly ChatMessage[], conversations: AppState["conversations"]): string[] {
  const candidates = fileIdsOf(removed);
  if (candidates.length === 0) return [];
  const shown = new Set(Object.values(conversations).flatMap(fileIdsOf));
  return [...new Set(candidates)].filter((fileId) => !shown.has(fileId));
}

function withoutFiles(state: AppState, fileIds: readonly string[]): AppState {
  const transfers = state.fileTransfers.filter(({ id }) => !id || !fileIds.includes(id));
  const fileThumbs = fileIds.reduce(withoutEntry, state.fileThumbs);
  const fileOffersIn = state.fileOffersIn.filter(({ id }) => !fileIds.includes(id));
  return applyFileTransfersFromSource({ ...state, fileThumbs, fileOffersIn }, transfers);
}

/**
 * Ends the reply to a message that is gone: sent later, it would show the deleted text again. What the user has typed
 * stays. So does an edit of the message, or the rest of it would be sent as a new message.
 */
export function withoutReplyTo(state: AppState, key: string, isGone: (id: number) => boolean): AppState {
  const { replyDraft } = state;
  return replyDraft?.key === key && isGone(replyDraft.id ?? 0) ? { ...state, replyDraft: null } : state;
}

/** The state without the messages, and the files that went with them. */
function applyDeletedIds(state: AppState, key: string, ids: ReadonlySet<number>) {
  const isDeleted = ({ id }: ChatMessage) => typeof id === "number" && ids.has(id);
  const lines = state.conversations[key] ?? [];
  const removed = lines.filter(isDeleted);
  if (removed.length === 0) return { next: state, orphans: [] };
  const conversations = { ...state.conversations, [key]: lines.filter((line) => !isDeleted(line)) };
  const orphans = orphanedFileIds(removed, conversations);
  const unpinned = withoutPinnedIds({ ...state, conversations }, key, ids);
  return { next: withoutReplyTo(withoutFiles(unpinned, orphans), key, (id) => ids.has(id)), orphans };
}

/** Takes messages that the server has deleted out of the state and the caches, with whatever only they held. */
export function removeDeletedMessages(
  { state: { selfId, fileThumbs }, patch }: Pick<FrameContext, "state" | "patch">,
  key: string,
  deletedIds: Iterable<number>,
): void {
  const ids = new Set(deletedIds);
  if (!selfId || ids.size === 0) return;
  let orphans: string[] = [];
  patch((state) => {
    const deletion = applyDeletedIds(state, key, ids);
    orphans = deletion.orphans;
    return deletion.next;
  });

  void deleteCachedMessages(selfId, key, ids);
  for (const fileId of orphans) {
    releaseObjectUrl(fileThumbs[fileId]?.url);
    void deleteCachedFileBlob(selfId, fileId);
    void deleteCachedFileBlob(selfId, thumbCacheId(fileId));
  }
}
