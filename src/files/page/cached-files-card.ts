/*
 * Lists the signed-in user's cached files that no given transfer accounts for, and opens or saves
 * one on a click. A draw reads the cache index, leaves out thumbnails and transferred files, and
 * reuses rows whose data is unchanged. A click then fetches the bytes and follows a temporary
 * address to them. The card doesn't watch the cache, so its owner has to call draw after a change.
 */
import { createSpacing } from "../../core/async/spacing";
import { buildBlock } from "../../core/dom/build-element";
import { DOUBLE_CLICK_MS } from "../../core/dom/gestures/double-click";
import { createElementCache, setChildren } from "../../core/dom/reconcile";
import type { FileTransfer } from "../../core/model/files";
import { createObjectUrl, releaseObjectUrl } from "../../core/platform/object-urls";
import { getCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { type FileBlobIndexEntry, listCachedFiles } from "../../persistence/file-cache/blob-index";
import { isThumbCacheId } from "../../persistence/file-cache/blob-shelf";
import { followLink } from "../transfers/downloads/browser-download";
import { openingAttributes, renderCachedRow } from "./file-rows";
import { renderCard, renderEmpty } from "./page-parts";

/**
 * Applied after thumbnails are taken out but before transferred files are, so fewer rows than this
 * may appear.
 */
const LISTED_ENTRIES = 240;
/** Long enough for the browser to have saved or shown the bytes. */
const ADDRESS_LIFE_MS = 60_000;
const HINT = "Это список файлов, которые реально лежат локально в кэше (CacheStorage).";

/**
 * Does nothing if the bytes have left the cache since the row was drawn. Even in "open" mode the
 * file may be saved instead, as openingAttributes decides by its type and the device.
 */
async function openCachedFile(userId: string, fileId: string, name: string, mode: "open" | "download") {
  const entry = await getCachedFileBlob(userId, fileId);
  if (!entry) return;
  const url = createObjectUrl(entry.blob);
  followLink(mode === "open" ? openingAttributes(url, name) : { href: url, download: name });
  // Not released at once, because the browser goes on reading from the address after the link was
  // followed.
  setTimeout(() => releaseObjectUrl(url), ADDRESS_LIFE_MS);
}

/** The files that lie in the device cache without a transfer. */
export function createCachedFilesCard() {
  const list = buildBlock("files-list");
  const signedOut = renderEmpty("Кэш недоступен", "Войдите, чтобы увидеть локально закэшированные файлы");
  const empty = renderEmpty(
    "Нет отдельных кэшированных файлов",
    "Кэшированные файлы обычно видны в «Передачи» после загрузки",
  );
  const kept = createElementCache();
  const uses = createSpacing(DOUBLE_CLICK_MS);

  function drawRow(userId: string, entry: FileBlobIndexEntry): HTMLElement {
    // The user is among the inputs because the click handler holds on to it: the same file under
    // another account needs a new row.
    return kept.get(entry.fileId, [userId, ...Object.values(entry)], () =>
      renderCachedRow(entry, (name, mode) => {
        // The key joins mode and file, so a double click acts once while opening and saving don't
        // block each other.
        if (uses.pass(`${mode}:${entry.fileId}`)) void openCachedFile(userId, entry.fileId, name, mode);
      }),
    );
  }

  /** Answers how many files the cache holds, with or without a transfer. */
  function draw(userId: string | null, transfers: readonly FileTransfer[]): number {
    if (!userId) {
      setChildren(list, [signedOut]);
      return 0;
    }
    // A thumbnail bears its original's name, and would be saved in its place.
    const files = listCachedFiles(userId)
      .filter(({ fileId }) => !isThumbCacheId(fileId))
      .slice(0, LISTED_ENTRIES);
    // A file without a server id lies in the cache under its localId, such as "ft-1".
    const transferred = new Set(transfers.map(({ id, localId }) => id ?? localId));
    const rows = files.filter(({ fileId }) => !transferred.has(fileId)).map((entry) => drawRow(userId, entry));
    kept.sweep();
    setChildren(list, rows.length > 0 ? rows : [empty]);
    // Counted before transferred files are taken out, without thumbnails, and at most
    // LISTED_ENTRIES.
    return files.length;
  }

  return { element: renderCard("Кэшированные файлы", buildBlock("file-cache-hint", HINT), list), draw };
}
