import type { AppState } from "../../core/model/app-state";
import type { FileViewerModal } from "../../core/model/dialogs/modal-state";
import type { FileMeta } from "../../core/model/files";
import { type ChatMessage, findSameMessage } from "../../core/model/message";
import { placeOnShow, withDialog } from "../../core/model/state/dialogs";
import { resolveMediaAlbum } from "./media-album";

/** A file and, when it was opened from a chat, its line there. */
export interface ViewerSubject extends FileMeta {
  caption: string | null;
  chatKey: string | null;
  msgIdx: number | null;
  /** Holds over `msgIdx`, which may have gone stale while the bytes were on their way. */
  line?: ChatMessage;
}

export interface ViewerContent extends ViewerSubject {
  fileId: string | null;
  url: string;
  autoplay?: boolean;
  standIn?: true;
}

function locateLine(lines: readonly ChatMessage[], { msgIdx, line: held }: ViewerSubject) {
  const index = held ? findSameMessage(lines, held) : (msgIdx ?? -1);
  const line = lines[index];
  return line && line.kind !== "sys" ? { index, line } : null;
}

/** Shows the file, unless the user has left its chat or opened another dialog since they asked for it. */
export function withViewer(state: AppState, content: ViewerContent): AppState {
  const { modal } = state;
  if (content.chatKey !== null && content.chatKey !== placeOnShow(state)) return state;
  const isCovered = modal !== null && modal.kind !== "file_viewer" && modal.kind !== "context_menu";
  return isCovered ? state : withDialog(state, buildFileViewerModalState(state, content));
}

export function buildFileViewerModalState({ modal, conversations }: AppState, content: ViewerContent): FileViewerModal {
  const { fileId, url, name, size, mime, caption, autoplay, standIn, chatKey } = content;
  const lines = conversations[chatKey ?? ""] ?? [];
  const place = locateLine(lines, content);
  const album = place && resolveMediaAlbum(lines, place.index);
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
    msgIdx: place?.index ?? null,
    prevIdx: album?.prevIdx ?? null,
    nextIdx: album?.nextIdx ?? null,
    openedAtMs: sameFile ? open.openedAtMs : Date.now(),
    ...(place && { line: place.line }),
    ...(standIn && { standIn }),
  };
}
