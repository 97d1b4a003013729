import type { ReportIncident } from "../../core/diagnostics/report-incident";
import type { AppState } from "../../core/model/app-state";
import { conversationKey } from "../../core/model/chat-target";
import { getDrawnTarget } from "../../core/model/state/selected-chat";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { Store } from "../../core/store";
import { getHistorySync } from "../../persistence/history/history-sync";
import type { FileLimits } from "../file-limits";
import { findTransfer, originOf } from "../transfers/known-file";
import type { FileTransferStateFeature } from "../transfers/transfer-state";
import { addPreviewPlaceholder, type DrawnPreview, readDrawnPreviews, tidyPreview } from "./preview-elements";
import type { PreviewCandidate, PreviewLoader } from "./preview-loader";

export interface VisiblePreviewsOptions extends Pick<FileTransferStateFeature, "updateTransferByFileId"> {
  store: Store;
  chatHost: HTMLElement;
  limits: FileLimits;
  reportIncident: ReportIncident;
  clearFileThumb: (fileId: string) => void;
}

/** The pass over the previews that are drawn in and near the visible part of the chat. */
export function createVisiblePass(options: VisiblePreviewsOptions, loader: PreviewLoader, schedulePass: () => void) {
  const { store, chatHost, limits } = options;
  let isLoading = false;
  let isLoadDue = false;

  function reportBroken(state: AppState, { fileId, kind, name, mime, size, failure }: DrawnPreview): void {
    const detail = {
      file_id: fileId,
      media_kind: kind,
      name,
      mime,
      size,
      had_thumb: state.fileThumbs[fileId] !== undefined,
      had_transfer_url: Boolean(findTransfer(state, fileId)?.url),
      reason: failure,
      retry_window_ms: kind === "video" ? limits.previewAutoFailRetryMs : limits.previewAutoRetryMs,
    };
    const key = `media_preview_failed:${fileId}:${kind}`;
    options.reportIncident("media_preview_failed", detail, { key, dedupeMs: limits.previewAutoRetryMs });
  }

  function discardBroken(preview: DrawnPreview): void {
    const { fileId } = preview;
    reportBroken(store.get(), preview);
    loader.noteDecodeFailure(fileId);
    addPreviewPlaceholder(preview);
    // The thumbnail of a video that cannot be played is a picture of its own, and may well be good.
    if (preview.failure === "image_decode_failed") options.clearFileThumb(fileId);
    options.updateTransferByFileId(fileId, (transfer) => ({ ...transfer, url: undefined }));
  }

  function needsLoading(state: AppState, preview: DrawnPreview, previewOnly: boolean): boolean {
    const transfer = findTransfer(state, preview.fileId);
    if (!preview.inBand || transfer?.url || transfer?.status === "downloading") return false;
    // A chat that shows only a preview of its history starts nothing for lines that may yet be replaced.
    if (!state.fileThumbs[preview.fileId]) return !previewOnly;
    return preview.empty || loader.wantsInFull(preview);
  }

  function collectCandidates(previews: readonly DrawnPreview[], chatKey: string): PreviewCandidate[] {
    const state = store.get();
    const { previewOnly } = getHistorySync(state, chatKey);
    const byFileId = new Map<string, PreviewCandidate>();
    for (const preview of previews) {
      const { fileId, kind, name, size, mime, msgIdx } = preview;
      if (byFileId.has(fileId) || !needsLoading(state, preview, previewOnly)) continue;
      const origin = originOf(msgIdx === null ? undefined : state.conversations[chatKey]?.[msgIdx]);
      byFileId.set(fileId, { fileId, kind, name, size, mime, origin });
    }
    return [...byFileId.values()];
  }

  return async function autoFetchVisiblePreviews(): Promise<void> {
    const state = store.get();
    const target = getDrawnTarget(state);
    if (!target || !state.authed || isPageHidden()) return;
    const chatKey = conversationKey(target);
    if (getHistorySync(state, chatKey).loading) return;

    const previews = readDrawnPreviews(chatHost, limits.previewAutoOverscan);
    previews.forEach(tidyPreview);
    previews.filter(({ failure }) => failure).forEach(discardBroken);
    // Each frame of a scroll comes here, and loads take turns. So while one runs, only one more is remembered, for what is
    // on the screen by then. Otherwise that would wait for all that was scrolled past.
    isLoadDue = isLoading;
    const candidates = isLoading ? [] : collectCandidates(previews, chatKey);
    if (candidates.length === 0) return;
    isLoading = true;
    await loader
      .load(candidates, "high", () => store.get().authed)
      .finally(() => {
        isLoading = false;
        if (isLoadDue) schedulePass();
      });
  };
}
