import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import type { RecoveryTrigger } from "../../core/model/dialogs/modal-state";
import { fileOf } from "../../core/model/message";
import type { Store } from "../../core/store";
import type { PendingFileViewer } from "./pending-viewer";
import { locateViewedMessage } from "./viewed-message";
import { canUseViewerStream, traceFile, type ViewerSources } from "./viewer-sources";

const VIEWER_RECOVER_GAP_MS = 6500;

type Source = "cache" | "stream" | "download";

/**
 * Looks for other bytes when the viewer's own fail to load. Each attempt rebuilds the dialog, and a file
 * that cannot be decoded fails again at once, so a source is tried only once until the user asks anew.
 */
export function createViewerRecovery(store: Store, sources: ViewerSources) {
  const triedSources = new Map<string, Set<Source>>();
  const lastDownloadAt = new Map<string, number>();

  function claim(fileId: string, source: Source): boolean {
    const tried = triedSources.get(fileId) ?? new Set();
    if (tried.has(source)) return false;
    triedSources.set(fileId, tried.add(source));
    return true;
  }

  function forgetAttempts(fileId: string): void {
    triedSources.delete(fileId);
  }

  async function recoverFromCache(request: PendingFileViewer): Promise<boolean> {
    if (!claim(request.fileId, "cache")) return false;
    const ok = await sources.openFromCache(request);
    pushDebugEvent("file.viewer.recover.cache", { fileId: request.fileId, ok });
    return ok;
  }

  function recoverFromStream(request: PendingFileViewer): boolean {
    if (!canUseViewerStream(request) || !claim(request.fileId, "stream")) return false;
    return sources.openViewerViaStream(request, "ios_inline_stream_recover");
  }

  function recoverByDownload(request: PendingFileViewer): boolean {
    const { fileId } = request;
    if (Date.now() - (lastDownloadAt.get(fileId) ?? 0) < VIEWER_RECOVER_GAP_MS) {
      pushDebugEvent("file.viewer.recover.file_get_skip", { fileId, reason: "gap_guard" });
      return false;
    }
    if (!claim(fileId, "download")) return false;
    lastDownloadAt.set(fileId, Date.now());
    sources.requestViewerDownload(request, "recover_download", { recover: true });
    return true;
  }

  /** Answers whether other bytes are on their way. */
  async function recoverCurrent(trigger: RecoveryTrigger): Promise<boolean> {
    const { modal } = store.get();
    if (modal?.kind !== "file_viewer" || !sources.requireServer("file.viewer.recover.blocked")) return false;
    const derivedFileId = fileOf(locateViewedMessage(store.get())?.message)?.fileId;
    const fileId = modal.fileId ?? derivedFileId;
    if (!fileId) return false;
    if (trigger === "retry") forgetAttempts(fileId);
    // The user may leave or step on at any moment. Only one file at a time waits to be shown, and new bytes for this
    // one would push out the next.
    const isWanted = () => store.get().modal === modal && (trigger === "retry" || !sources.isSteppingOn());
    if (!isWanted()) return false;

    const { name, size, mime, caption, chatKey, msgIdx, line } = modal;
    const request = { fileId, name, size, mime, caption, chatKey, msgIdx, line };
    const known = { hasModalFileId: Boolean(modal.fileId), hasDerivedFileId: Boolean(derivedFileId) };
    pushDebugEvent("file.viewer.recover.start", { fileId, ...known, chatKey, msgIdx, ...traceFile(modal) });
    if (await recoverFromCache(request)) return true;
    return isWanted() && (recoverFromStream(request) || recoverByDownload(request));
  }

  return { recoverCurrent, forgetAttempts };
}
