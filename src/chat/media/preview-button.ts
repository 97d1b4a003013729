/*
 * Draws the clickable preview of a picture or video, for a single row and for a tile of an album.
 * It first decides whether a small video can play in place, then which address to draw from, and
 * from those whether there is anything to show. A placeholder fills the button while no usable
 * picture exists. On top lies the progress of a running transfer, or else the play mark of a
 * video. The button carries the file's data for the viewer.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { isFailedOwnTransfer } from "../../core/model/files";
import { unlessHuge, withoutSvg } from "../../core/platform/object-urls";
import { MIB } from "../../core/units";
import { type AttachmentInfo, fileDataAttributes } from "./attachment-info";
import { renderMediaPlaceholder } from "./media-placeholder";
import { isVideoNote, previewAspectRatio } from "./media-shape";
import { renderMediaProgress } from "./transfer-progress";

const MAX_INLINE_VIDEO_BYTES = 8 * MIB;

export interface PreviewOptions {
  msgIdx: number;
  /** For the file viewer. */
  caption: string;
  mobileUi?: boolean;
  /** An album's tile takes its size from the grid and never plays in place. */
  inAlbum?: boolean;
}

/**
 * A size of 0 means that it isn't known, so such a video is not loaded in place. Exactly 8 MiB
 * still is.
 */
function shouldInlineVideoPreview({ isVideo, url, size }: AttachmentInfo, { mobileUi, inAlbum }: PreviewOptions) {
  return isVideo && url !== null && !inAlbum && !mobileUi && size > 0 && size <= MAX_INLINE_VIDEO_BYTES;
}

function renderInlineVideo({ url, thumbUrl }: AttachmentInfo): HTMLElement {
  const video = buildElement("video", {
    class: "chat-file-video",
    src: url,
    poster: thumbUrl,
    preload: "metadata",
    playsinline: "",
    muted: "",
    loop: "",
  });
  // The attribute alone does not silence an element made by a script.
  video.muted = true;
  return video;
}

function renderStill({ name, size, isVideo }: AttachmentInfo, source: string | null): HTMLElement {
  // Serves twice: when there is no source at all, and as the replacement handed to `unlessHuge`
  // for a picture that it won't show.
  const renderPlaceholder = () => renderMediaPlaceholder({ name, size }, isVideo ? "video" : "image");
  if (!source) return renderPlaceholder();
  const attributes = {
    class: "chat-file-img",
    loading: "lazy",
    decoding: "async",
    alt: name,
    src: source,
    draggable: false,
  };
  return unlessHuge(buildElement("img", attributes), renderPlaceholder);
}

/**
 * Over a still there is nothing to play, so the mark has no action of its own and leaves the one
 * of the button around it.
 */
function renderPlayToggle(inline: boolean): HTMLElement {
  const action = inline ? "media-toggle" : null;
  return buildElement("span", { class: "chat-file-video-toggle icon", "aria-hidden": true, "data-action": action });
}

/** The button that shows a picture or a video and opens it in the viewer; null when there is nothing to show. */
export function renderVisualPreview(info: AttachmentInfo, options: PreviewOptions): HTMLElement | null {
  const { isImage, isVideo, transfer } = info;
  const { msgIdx, caption, inAlbum } = options;
  if (!isImage && !isVideo) return null;
  const inline = shouldInlineVideoPreview(info, options);
  // An image element can't draw a video file, so a video without a thumbnail gets no source here,
  // while a picture may fall back to its own address.
  const source = inline ? info.url : withoutSvg(info.thumbUrl ?? (isImage ? info.url : null));
  // An unfinished transfer keeps its place in the chat with a placeholder. A failed own picture no
  // longer counts as pending, but a video does.
  const isPending = transfer !== null && transfer.status !== "complete" && (isVideo || !isFailedOwnTransfer(transfer));
  // A file id alone is enough for an empty preview, as the viewer can still be opened by it.
  if (!source && !info.fileId && !isPending) return null;

  // Null unless the transfer is running. Then it takes the place of the play mark, so the two
  // never overlap.
  const progress = renderMediaProgress(transfer);
  const button = buildElement(
    "button",
    {
      class: classNames(
        "chat-file-preview",
        isVideo && "chat-file-preview-video",
        !source && "chat-file-preview-empty",
        inAlbum ? "chat-file-preview-album" : isVideoNote(info) && "chat-file-preview-video-note",
      ),
      type: "button",
      "data-action": "open-file-viewer",
      "data-file-kind": info.kind,
      "data-media-fixed": inAlbum ? 1 : null,
      "data-video-state": inline ? "paused" : null,
      "data-media-progress": progress && 1,
      "data-local-id": transfer?.localId,
      "aria-label": `Открыть: ${info.name}`,
      ...fileDataAttributes(info, msgIdx, caption),
    },
    [inline ? renderInlineVideo(info) : renderStill(info, source), progress ?? (isVideo && renderPlayToggle(inline))],
  );
  // The ratio reserves the height before anything has loaded, so the chat doesn't jump. In an
  // album the grid sets the size, and a ratio here would work against it.
  if (!inAlbum) button.style.aspectRatio = previewAspectRatio(info);
  return button;
}
