import type { AppState } from "../../core/model/app-state";
import type { FileViewerModal } from "../../core/model/dialogs/modal-state";
import type { FileMeta } from "../../core/model/files";
import { resolveMediaAlbum } from "./media-album";

/** A file and, when it was opened from a chat, its line there. */
export interface ViewerSubject extends FileMeta {
  caption: string | null;
  chatKey: string | null;
  msgIdx: number | null;
}

interface ViewerContent extends ViewerSubject {
  fileId: string | null;
  url: string;
  autoplay?: boolean;
}

export function buildFileViewerModalState({ modal, conversations }: AppState, content: ViewerContent): FileViewerModal {
  const { fileId, url, name, size, mime, caption, autoplay, chatKey, msgIdx } = content;
  const album = chatKey && msgIdx !== null ? resolveMediaAlbum(conversations[chatKey] ?? [], msgIdx) : null;
  const open = modal?.kind === "file_viewer" ? modal : null;
  const sameFile = open && (open.fileId && fileId ? open.fileId === fileId : open.url === url);
  return {
    kind: "file_viewer",
    ...(fileId && { fileId }),
    url,
    name,
    size,
    mime,
    caption,
    ...(autoplay && { autoplay }),
    chatKey,
    msgIdx,
    prevIdx: album?.prevIdx ?? null,
    nextIdx: album?.nextIdx ?? null,
    openedAtMs: sameFile ? open.openedAtMs : Date.now(),
  };
}
