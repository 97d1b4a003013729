/*
 * Draws the dialog that confirms sending files: a large preview for one file or a grid of tiles
 * for several, then a caption and the buttons. Preview addresses arrive as promises, so the
 * elements are built at once and receive their source later; a file without an address gets a
 * badge. The button and the key shortcut share one `send`, which reads the caption at that moment
 * and passes on its text, not the files.
 */
import {
  type Attributes,
  buildBlock,
  buildElement,
  type Child,
  classNames,
  presentIf,
} from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { stopEvent } from "../../../core/dom/stop-event";
import { fileBadge, fileBadgeKind } from "../../../core/format/files/file-badge";
import { isVideoNoteName } from "../../../core/format/files/file-kind";
import { formatFileSize } from "../../../core/format/files/file-size";
import type { AppActions } from "../../../core/model/app-actions";
import type { FileSendModal } from "../../../core/model/dialogs/modal-state";
import { setImageSource } from "../../../core/platform/object-urls";
import { buildDialog, createWarningLine } from "../dialog-frame";
import type { DialogView } from "../dialog-view";

const UNNAMED = "Файл";

function renderBadge(file: File | undefined): HTMLElement {
  // A missing file, or one without a name, gets its badge as if it were called `file`.
  const { label, hue } = fileBadge(file?.name || "file", file?.type);
  const badge = buildBlock("file-send-badge", label);
  badge.style.setProperty("--badge-hue", String(hue));
  return badge;
}

function renderPlayer<Tag extends "audio" | "video">(tag: Tag, src: Promise<string>, attributes: Attributes) {
  const player = buildElement(tag, { ...attributes, preload: "metadata" });
  // The caller gets the player right away, still without a source. Preloading is limited to
  // metadata, which hints to the browser not to fetch the whole recording for a preview.
  void src.then((url) => {
    player.src = url;
  });
  return player;
}

/**
 * Has no controls, as suits a tile; the preview of a single file adds them afterwards.
 */
function renderVideo(src: Promise<string>, className?: string): HTMLVideoElement {
  const video = renderPlayer("video", src, { class: className, playsinline: true });
  // The attribute of that name is heeded only in parsed markup.
  video.muted = true;
  return video;
}

function renderImage(src: Promise<string>, name: string, className?: string): HTMLImageElement {
  // Without a source, browsers would draw a frame and the text.
  const image = buildElement("img", { class: className, alt: name || UNNAMED, hidden: true });
  void src.then((url) => {
    image.hidden = false;
    setImageSource(image, url);
  });
  return image;
}

function renderPlayerOrImage({ name, type }: File, src: Promise<string>): HTMLElement {
  const kind = fileBadgeKind(name, type);
  if (kind === "audio") return renderPlayer("audio", src, { class: "file-send-audio", controls: true });
  // Whatever is neither audio nor video is drawn as an image, so an address given for such a file
  // must lead to something the browser can draw.
  if (kind !== "video") return renderImage(src, name, "file-send-image");
  const video = renderVideo(src, classNames("file-send-video", isVideoNoteName(name) && "file-send-video-note"));
  video.controls = true;
  return video;
}

/**
 * `src` is null or undefined when the file has no preview address; both lead to the badge.
 */
function renderTile(file: File, src: Promise<string> | null | undefined): HTMLElement {
  const kind = fileBadgeKind(file.name, file.type);
  // A recording has an address too, but no picture.
  if (!src || kind === "audio") return renderBadge(file);
  return kind === "video" ? renderVideo(src) : renderImage(src, file.name);
}

function renderMeta(name: string, size: string): HTMLElement {
  return buildBlock("file-send-meta", buildBlock("file-send-name ellipsis", name), buildBlock("file-send-size", size));
}

/**
 * Only the first file and its address are read. An empty list still draws a badge, but no name and
 * size.
 */
function renderOneFile({ files: [file], previewUrls: [src] }: FileSendModal): Child[] {
  return [
    file && src
      ? buildBlock("file-send-preview", renderPlayerOrImage(file, src))
      : buildBlock("file-send-preview file-send-preview-empty", renderBadge(file)),
    file && renderMeta(file.name || UNNAMED, formatFileSize(file.size)),
  ];
}

function renderSeveralFiles({ files, previewUrls }: FileSendModal): Child[] {
  // The two lists run in parallel: the address at an index must belong to the file at the same
  // index, or a tile would show another file's picture.
  const tiles = files.map((file, index) => buildBlock("file-send-thumb", renderTile(file, previewUrls[index])));
  const totalSize = files.reduce((sum, file) => sum + file.size, 0);
  return [
    buildBlock("file-send-grid", ...tiles),
    renderMeta(`Файлов: ${files.length}`, `Общий размер: ${formatFileSize(totalSize)}`),
  ];
}

function describeCaption({ files, captionDisabled, captionHint }: FileSendModal): string {
  // The given hint tells why there can be no caption; a blank one gives way to the general text.
  if (captionDisabled) return captionHint.trim() || "Подпись недоступна";
  return files.length > 1
    ? "Подпись появится под альбомом в истории чата"
    : "Подпись появится под файлом в истории чата";
}

export function renderFileSendModal(modal: FileSendModal, { onFileSendConfirm, onCloseModal }: AppActions): DialogView {
  const { files, captionDisabled } = modal;
  // No files at all counts as one, so both titles and layouts split at two.
  const several = files.length > 1;
  const caption = buildElement("textarea", {
    class: "modal-input file-send-caption",
    id: "file-send-caption",
    rows: 3,
    placeholder: "Добавить описание…",
    disabled: presentIf(captionDisabled),
  });
  // The text of a textarea is a property, not an attribute, so it can't be given with the others
  // above.
  caption.value = modal.caption;

  // A disabled caption is sent as empty even when the modal brought a text. Otherwise only the end
  // is trimmed: spaces and line breaks at the start are kept.
  const send = () => onFileSendConfirm(captionDisabled ? "" : caption.value.trimEnd());
  caption.addEventListener("keydown", (event) => {
    // Enter alone remains a line break in the caption.
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return;
    // Stopped for repeats too, so a held key neither sends nor travels further.
    stopEvent(event);
    // Held down, the key may have confirmed the dialog before this one.
    if (!event.repeat) send();
  });
  const sendButton = buildButton("btn btn-primary", "Отправить", send);

  const warning = createWarningLine();
  const title = several ? `Отправить файлы (${files.length})` : "Отправить файл";
  const root = buildDialog({ title, className: "modal-file-send", onClose: onCloseModal }, [
    ...(several ? renderSeveralFiles(modal) : renderOneFile(modal)),
    // Above the caption: what stands beneath it is hidden while a phone's keyboard is up.
    warning.element,
    buildElement("label", { class: "modal-label", for: caption.id }, ["Описание"]),
    caption,
    buildBlock("file-send-hint modal-help", describeCaption(modal)),
    buildBlock("modal-actions", sendButton, buildButton("btn", "Отмена", onCloseModal)),
  ]);
  // A disabled textarea can't take the focus, so the dialog itself gets it. Later updates go to
  // the warning line alone; the files and the caption are drawn once, from the modal given here.
  return { root, update: warning.update, focus: () => focusElement(captionDisabled ? root : caption) };
}
