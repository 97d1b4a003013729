/*
 * Gets a file into the viewer by one of three routes: the cache, a stream that plays while it
 * loads, or a queued download that is shown when it ends. Callers pick the route; the functions
 * here carry it out, report it to the diagnostics and set the status line. Content put on show
 * through show also starts a quiet fetch of the neighbouring album pictures. The only private
 * state is the last download request together with the file that was on show when it was made.
 */
import { pushDebugEvent } from "../../core/diagnostics/debug-events";
import { isImageFile, isVideoFile } from "../../core/format/files/file-kind";
import { requireConnectedAndAuthed } from "../../core/guards";
import type { FileMeta } from "../../core/model/files";
import { fileOf } from "../../core/model/message";
import { viewedFileOf } from "../../core/model/state/dialogs";
import { isIosStandalone } from "../../core/platform/device/device-traits";
import type { Store } from "../../core/store";
import { MIB } from "../../core/units";
import { findTransfer, toFileMeta } from "../transfers/known-file";
import type { EnqueueOptions } from "../transfers/requests/file-get-queue";
import { resolveMediaAlbum } from "./media-album";
import type { PendingFileViewer } from "./pending-viewer";
import { locateViewedMessage } from "./viewed-message";
import { type ViewerContent, withViewer } from "./viewer-record";

/**
 * Bounds the prefetch alone, not what the viewer may open. A picture of exactly 24 MiB still
 * qualifies, since only larger ones are skipped.
 */
const VIEWER_PREFETCH_MAX_BYTES = 24 * MIB;
const TRACED_TEXT_LENGTH = 80;

export interface ViewerSourceOptions {
  store: Store;
  tryOpenFileViewerFromCache: (fileId: string, request: PendingFileViewer) => Promise<boolean>;
  enqueueFileGet: (fileId: string, options: EnqueueOptions) => void;
  beginViewerStream: (fileId: string, file: FileMeta) => string | null;
  setPendingFileViewer: (request: PendingFileViewer) => void;
}

/** A file as the diagnostics name it. */
export function traceFile({ name, size, mime }: FileMeta) {
  return { name: name.slice(0, TRACED_TEXT_LENGTH), size, mime: mime?.slice(0, TRACED_TEXT_LENGTH) ?? null };
}

/** Each field from the first record that has it. */
export function mergeFileMeta(...records: readonly (Partial<FileMeta> | undefined)[]): FileMeta {
  // A field counts as present only when it is truthy, so an empty name or a size of 0 gives way to
  // a later record. Fields are picked separately and may come from different records: { name: "",
  // size: 500 } followed by { name: "a.png", size: 900 } gives "a.png" with 500.
  const first = <Field extends keyof FileMeta>(field: Field) => records.find((record) => record?.[field])?.[field];
  return toFileMeta({ name: first("name"), size: first("size"), mime: first("mime") });
}

/**
 * The file name stays out of these events; only the size and the shortened mime are taken from
 * traceFile.
 */
function traceRequest(event: string, request: PendingFileViewer, reason: string): void {
  const { fileId, chatKey, msgIdx } = request;
  const { size, mime } = traceFile(request);
  pushDebugEvent(event, { fileId, reason, chatKey, msgIdx, size, mime });
}

/** The installed app on iOS plays media as it arrives instead of holding the whole file in memory. */
export function canUseViewerStream({ name, mime }: FileMeta, kindHint?: string | null): boolean {
  // A non-empty hint is enough by itself, whatever it says; without one, the name and the mime
  // decide.
  const isVisual = Boolean(kindHint) || isImageFile(name, mime) || isVideoFile(name, mime);
  return isVisual && isIosStandalone();
}

/** The ways in which bytes reach the viewer; opening and recovery choose among them. */
export function createViewerSources(options: ViewerSourceOptions) {
  const { store, enqueueFileGet } = options;
  // Set by requestViewerDownload and not reset afterwards; isSteppingOn compares it with the file
  // on show instead.
  let awaited: { fileId: string; inPlaceOf: string | null } | null = null;

  /** Whether the user has stepped on from the file that is still on show, and waits for another. */
  function isSteppingOn(): boolean {
    const viewed = viewedFileOf(store.get());
    // With A on show and B requested, awaited holds B in place of A, and the answer is true. Once
    // B is on show, the viewed file no longer equals A, and it turns false. A download of A itself
    // while A is on show does not count as stepping on.
    return awaited !== null && awaited.inPlaceOf === viewed && awaited.fileId !== viewed;
  }

  function prefetchAlbumNeighbours(): void {
    const state = store.get();
    const viewed = locateViewedMessage(state);
    if (!viewed || !state.authed) return;
    const { chatKey, lines, index } = viewed;
    const album = resolveMediaAlbum(lines, index);
    // A missing neighbour becomes index -1, where the list holds nothing, so the turn ends at the
    // check for a file id.
    for (const neighborIdx of [album?.prevIdx, album?.nextIdx]) {
      const attachment = fileOf(lines[neighborIdx ?? -1]);
      const fileId = attachment?.fileId;
      if (!fileId) continue;
      const transfer = findTransfer(state, fileId);
      const file = mergeFileMeta(attachment, transfer);
      // A transfer that has a url needs no second fetch, and videos are left out whatever their
      // size.
      if (transfer?.url || !isImageFile(file.name, file.mime) || file.size > VIEWER_PREFETCH_MAX_BYTES) continue;
      enqueueFileGet(fileId, { priority: "prefetch", silent: true });
      pushDebugEvent("file.viewer.prefetch", { chatKey, centerIdx: index, neighborIdx, fileId, ...traceFile(file) });
    }
  }

  function show(content: ViewerContent, status = store.get().status): void {
    // Content and status change in one store update, so no listener sees one without the other.
    // Without a status argument the present one is kept.
    store.set((state) => ({ ...withViewer(state, content), status }));
    // Must follow the store update: the neighbours are looked up around the message that the store
    // says is being viewed.
    prefetchAlbumNeighbours();
  }

  function openViewerViaStream(request: PendingFileViewer, reason: string): boolean {
    const { fileId, name, size, mime } = request;
    const url = options.beginViewerStream(fileId, { name, size, mime });
    // Without a url nothing has been shown or traced yet, so the caller can go on to another
    // route.
    if (!url) return false;
    traceRequest("file.viewer.stream", request, reason);
    show({ ...request, url, standIn: true, autoplay: isVideoFile(name, mime) }, `Загрузка: ${name}`);
    return true;
  }

  /** The viewer opens, or takes the full file, when the download ends. */
  function requestViewerDownload(request: PendingFileViewer, reason: string, extra?: EnqueueOptions): void {
    // Read at the time of the request, because isSteppingOn later checks whether this same file is
    // still on show.
    awaited = { fileId: request.fileId, inPlaceOf: viewedFileOf(store.get()) };
    // Stored before the download is queued, so that the request is in place whenever the download
    // ends.
    options.setPendingFileViewer(request);
    // The caller's extra options come last and can replace the high priority.
    enqueueFileGet(request.fileId, { priority: "high", ...extra });
    traceRequest("file.viewer.file_get", request, reason);
    store.set({ status: `Скачивание: ${request.name}` });
  }

  /** Tells the user, and the diagnostics, when the server cannot be asked. */
  function requireServer(blockedEvent: string, detail?: object): boolean {
    // When the check fails on a live connection, what is lacking must be the sign-in; in any other
    // connection state the connection is named as the reason.
    const reason = store.get().conn === "connected" ? "not_authed" : "no_conn";
    const isReady = requireConnectedAndAuthed(store);
    if (!isReady) pushDebugEvent(blockedEvent, { ...detail, reason });
    return isReady;
  }

  return {
    isSteppingOn,
    show,
    openFromCache: (request: PendingFileViewer) => options.tryOpenFileViewerFromCache(request.fileId, request),
    openViewerViaStream,
    requestViewerDownload,
    prefetchAlbumNeighbours,
    requireServer,
  };
}

export type ViewerSources = ReturnType<typeof createViewerSources>;
