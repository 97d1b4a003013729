/*
 * Goes through the rows of a history result and queues background requests for media that this
 * device lacks. Each row is narrowed down to a file id or to nothing, and the ids left over are
 * cut to a limit that is higher for the open chat. It works from one snapshot of the state, and
 * the requests themselves are left to `enqueueFileGet`.
 */
import { detectFileKind } from "../../core/format/files/file-kind";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { fileOf } from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { asList, asRecord } from "../../core/readers";
import { thumbCacheId } from "../../persistence/file-cache/blob-shelf";
import { historyResultKey } from "../../persistence/history/history-result";
import { readWireMessage } from "../../realtime/handlers/messages/wire-message";
import { listOwnCacheIds } from "../transfers/cached-copy";
import { findTransfer, toFileMeta } from "../transfers/known-file";
import { canBackgroundPrefetch } from "../transfers/requests/prefetch-gate";
import type { PreviewLoaderOptions } from "./preview-loader";

const OPEN_CHAT_FILES = 18;
const OTHER_CHAT_FILES = 8;

type HistoryPrefetchOptions = Pick<
  PreviewLoaderOptions,
  "store" | "deviceCaps" | "limits" | "policy" | "enqueueFileGet"
>;

/** Asks in the background for the photos and videos of a history page, so that they are there when scrolled to. */
export function prefetchHistoryMedia(result: GatewayMessage, options: HistoryPrefetchOptions): void {
  const { store, deviceCaps, limits, policy, enqueueFileGet } = options;
  const state = store.get();
  if (result.preview || !canBackgroundPrefetch(state, deviceCaps, { requireLeader: true })) return;

  // Listed once for the whole page, so that no row needs a lookup of its own.
  const cached = listOwnCacheIds(state);

  // Gives an empty list for a row that needs nothing, which `flatMap` then drops.
  function missingFileOf(row: unknown): string | [] {
    const file = fileOf(readWireMessage(asRecord(row), state.selfId));
    if (!file?.fileId || cached.has(file.fileId) || findTransfer(state, file.fileId)?.url) return [];
    const kind = detectFileKind(file.name, file.mime);
    if (kind !== "image" && kind !== "video") return [];
    const hasThumb = state.fileThumbs[file.fileId] !== undefined || cached.has(thumbCacheId(file.fileId));
    const mayComeInFull = limits.httpPrefetchJobs > 0 && policy.allowFullAutoDownload(toFileMeta(file), kind);
    // A file that has its thumbnail is still asked for if it may be downloaded in full. If it may
    // not, the thumbnail is enough.
    return !hasThumb || mayComeInFull ? file.fileId : [];
  }

  const limit = historyResultKey(result) === selectedConversationKey(state) ? OPEN_CHAT_FILES : OTHER_CHAT_FILES;
  // The cut comes last, so the limit counts files to fetch and not rows: 50 rows with 5 missing
  // photos queue 5.
  for (const fileId of asList(result.rows).flatMap(missingFileOf).slice(0, limit)) {
    enqueueFileGet(fileId, { priority: "prefetch", silent: true });
  }
}
