/*
 * Builds the whole row of one file in a chat message or on a board. The row state is worked out
 * once and passed to the title, chips and actions, so that they can't disagree. Pictures and
 * videos are laid out as a preview with the controls over it, other files as a column with the
 * buttons after it. Progress has its place in the preview for the former and in the main column
 * for the latter. The shape cache also has a say, since it decides whether a picture counts as a
 * sticker.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { fileBadge } from "../../core/format/files/file-badge";
import { isVoiceNoteName } from "../../core/format/files/file-kind";
import { shortenFileName } from "../../core/format/files/file-name";
import { formatFileSize } from "../../core/format/files/file-size";
import { mountVoicePlayer } from "../voice/voice-mount";
import { getCachedMediaAspectRatio } from "./aspect-cache";
import type { AttachmentInfo } from "./attachment-info";
import { renderFileActions } from "./file-actions";
import { describeFileRowState, type FileRowState } from "./file-row-state";
import { renderMediaOverlayControls } from "./media-overlay";
import { isStickerCandidate, isVideoNote, mediaRowMaxWidthPx } from "./media-shape";
import { renderVisualPreview } from "./preview-button";
import { renderFileProgress } from "./transfer-progress";

interface FileRowOptions {
  caption: string;
  msgIdx: number;
  mobileUi: boolean;
  boardUi: boolean;
  /** The bubble's selection toggle, when it belongs inside the row. */
  selectionBtn: HTMLElement | null;
}

export function isVisualMedia({ isImage, isVideo }: AttachmentInfo): boolean {
  return isImage || isVideo;
}

/**
 * Only the ratio remembered by file id is asked for. Until a picture has been measured that ratio
 * is null, so the picture is treated as an ordinary one. A caption or the board view rules a
 * sticker out.
 */
export function isSticker(info: AttachmentInfo, { caption, boardUi }: Pick<FileRowOptions, "caption" | "boardUi">) {
  return !boardUi && !caption && isStickerCandidate(info, getCachedMediaAspectRatio(info.fileId));
}

function renderFileTitle({ name, mime }: AttachmentInfo, boardUi: boolean): HTMLElement {
  const { kind, label, hue } = fileBadge(name, mime);
  const icon = buildElement("span", { class: `file-icon file-icon-${kind}`, "aria-hidden": true }, [label]);
  // The hue is passed as a CSS variable, so one style rule can colour every badge.
  icon.style.setProperty("--file-h", String(hue));
  // The chat shows a shortened name, while the tooltip keeps the full one.
  return buildElement("div", { class: "file-title" }, [
    icon,
    buildElement("div", { class: "file-name", title: name }, [boardUi ? name : shortenFileName(name).display]),
  ]);
}

/** Whatever there is to tell, it takes one line: a second one would come and go, and move the whole chat each time. */
function renderFileChips({ size, transfer, hasProgress }: AttachmentInfo, row: FileRowState): HTMLElement {
  const kindChip = { class: `file-chip file-chip-kind file-chip-${row.badgeKind}` };
  // `patchTransferProgress` finds a running chip by `data-progress-of` and tells it from a bar by
  // the class `file-chip`. Without either, its text would stand still until the line is rebuilt.
  const stateChip = {
    class: `file-chip file-chip-state file-chip-${row.stateTone}`,
    // A long text is cut off. That of a running transfer is short, and changes in place.
    title: hasProgress ? null : row.stateLabel,
    "data-progress-of": hasProgress ? transfer?.localId : null,
  };
  // The size is left out when it is 0, rather than shown as an empty file.
  return buildElement("div", { class: "file-chip-row", "aria-label": "Состояние файла" }, [
    buildElement("span", kindChip, [row.kindLabel]),
    buildElement("span", stateChip, [row.stateLabel]),
    size > 0 && buildElement("span", { class: "file-chip file-chip-size" }, [formatFileSize(size)]),
  ]);
}

/**
 * The player is mounted for audio only. The progress bar is left out for pictures and videos
 * because their preview draws one itself; otherwise there would be two for the same transfer.
 */
function renderMainColumn(info: AttachmentInfo, row: FileRowState, { boardUi, msgIdx }: FileRowOptions): HTMLElement {
  const { url, fileId, name, size, mime } = info;
  return buildElement("div", { class: "file-main" }, [
    renderFileTitle(info, boardUi),
    info.isAudio && mountVoicePlayer({ url, fileId, name, size, mime, msgIdx }),
    renderFileChips(info, row),
    !isVisualMedia(info) && renderFileProgress(info.transfer),
  ]);
}

/**
 * The state classes come from the row; those added here tell the layout what kind of media it is.
 * A video note or a voice note gets its class on top of the general one for its kind.
 */
function rowClassName(info: AttachmentInfo, row: FileRowState): string {
  const visual = isVisualMedia(info);
  return classNames(
    "file-row file-row-chat",
    row.rowClass,
    visual && "file-row-image",
    info.isVideo && "file-row-video",
    isVideoNote(info) && "file-row-video-note",
    visual && info.hasProgress && "file-row-progress",
    info.isAudio && "file-row-audio",
    info.isAudio && isVoiceNoteName(info.name) && "file-row-voice",
  );
}

/**
 * The selection toggle is a ready element and can stand in one place only, so it goes either into
 * the overlay or to the front of the row.
 */
export function renderFileRow(info: AttachmentInfo, options: FileRowOptions): HTMLElement {
  const { caption, msgIdx, mobileUi, selectionBtn } = options;
  const row = describeFileRowState(info);
  const visualMedia = isVisualMedia(info);
  const main = renderMainColumn(info, row, options);
  const actions = renderFileActions(info, row, { caption, msgIdx, visualMedia });
  // The preview can be null when there is nothing to show; the main column and the overlay are
  // still placed.
  const children = visualMedia
    ? [
        renderVisualPreview(info, { caption, msgIdx, mobileUi }),
        main,
        renderMediaOverlayControls({ selectionBtn, actions }),
      ]
    : [selectionBtn, main, buildElement("div", { class: "file-actions" }, actions)];
  const element = buildElement("div", { class: rowClassName(info, row) }, children);
  // Only ordinary pictures and videos on a wide screen are limited. Mobile rows, stickers and
  // other files yield 0, which leaves the width to the style sheet. With no known width the limit
  // is 420 × 0.33 = 138.6, so 139px.
  const maxWidth = visualMedia && !mobileUi && !isSticker(info, options) ? mediaRowMaxWidthPx(info) : 0;
  if (maxWidth > 0) element.style.maxWidth = `${maxWidth}px`;
  return element;
}
