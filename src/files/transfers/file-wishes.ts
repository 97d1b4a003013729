import type { FileTransfer } from "../../core/model/files";
import { viewedFileOf } from "../../core/model/state/dialogs";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import type { PendingFileViewer } from "../viewer/pending-viewer";
import { findTransfer } from "./known-file";

/** Without the first three, it is the client that wants the file, for a preview. */
interface Wanted {
  /** The file is to be here, as after an accepted offer or a click on a voice note. */
  fetch?: true;
  /** The file is to be saved under this name. */
  saveAs?: string;
  /** The file is to be shown. */
  view?: PendingFileViewer;
  /** The client has accepted the file's offer for its preview. Some servers then send the whole file at once. */
  accepted?: true;
  /** Why HTTP failed, once the file has been asked for through the socket instead. */
  httpFailure?: string;
}

interface FileWish extends Wanted {
  /** The file's record before anyone asked for the file. It is put back when the wish ends without the file. */
  found: FileTransfer | undefined;
  /** When the user last asked to save the file. */
  saveAskedAt?: number;
}

/**
 * One record for each file that this tab wants. The record lasts until the file is here, until its failure has been
 * shown, or until the download is called off. Every tab hears the server's answers: if this tab has no record of the
 * file, the answer was meant for another tab. docs/files.md follows a file through all its steps.
 */
export function createFileWishes(store: Store) {
  const wishes = new Map<string, FileWish>();

  function want(fileId: string, wanted: Wanted = {}): void {
    const wish = wishes.get(fileId) ?? { found: findTransfer(store.get(), fileId) };
    wishes.set(fileId, Object.assign(wish, wanted));
    if (wanted.saveAs !== undefined) wish.saveAskedAt = Date.now();
  }

  /** Whether the user waits for the file, and so hears of its progress and its end. */
  function isAsked(fileId: string): boolean {
    const { fetch, saveAs, view } = wishes.get(fileId) ?? {};
    return fetch !== undefined || saveAs !== undefined || view !== undefined;
  }

  /**
   * Files that were to open in the viewer are still downloaded, and the user is told of the end, but they don't open.
   */
  function callOffView(): void {
    for (const wish of wishes.values()) {
      if (wish.view) wish.fetch = true;
      delete wish.view;
    }
  }

  /** Only one file at a time waits to be shown. */
  function wantView(request: PendingFileViewer): void {
    callOffView();
    want(request.fileId, { view: request });
  }

  /** Forgets the wish and answers what it was. */
  function end(fileId: string) {
    const ended = { asked: isAsked(fileId), ...wishes.get(fileId) };
    wishes.delete(fileId);
    return ended;
  }

  // A user who closes the viewer, opens it on another file or leaves the chat or the page no longer waits for it to
  // open.
  store.watch((state) => [viewedFileOf(state), selectedConversationKey(state), state.page], callOffView);

  return { get: (fileId: string) => wishes.get(fileId), want, wantView, isAsked, end, reset: () => wishes.clear() };
}

export type FileWishes = ReturnType<typeof createFileWishes>;
