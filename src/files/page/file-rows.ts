/*
 * Turns transfers, incoming offers and cached files into rows of one common layout. Each of the
 * three row renderers works out its texts, badge and buttons and hands them to renderRow, which
 * alone builds the frame. Nothing is kept between calls, so a row shows the state it was given
 * until it is drawn again. Download buttons and peer links of a transfer carry data attributes and
 * no handler, so they work only under an element that routes such clicks; offers and cached files
 * get callbacks instead.
 */
import { renderFileProgress } from "../../chat/media/transfer-progress";
import { buildBlock, buildElement, type Child, classNames } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { type FileBadge, fileBadge, fileKindLabel } from "../../core/format/files/file-badge";
import { isPdfFile } from "../../core/format/files/file-kind";
import { formatFileSize } from "../../core/format/files/file-size";
import { formatTransferStatus } from "../../core/format/files/transfer-status";
import { formatTransferGroupTime } from "../../core/format/files/transfer-time";
import { getUserHandleLabel } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import { type FileOffer, type FileTransfer, type TransferStatus, UNKNOWN_PEER } from "../../core/model/files";
import { findRoom } from "../../core/model/state/account/rooms";
import { hasPdfReader, isIosStandalone } from "../../core/platform/device/device-traits";
import { sanitizeMediaUrl } from "../../core/platform/network/urls";
import { blobOfObjectUrl, isPassiveType, unlessHuge, withoutSvg } from "../../core/platform/object-urls";
import type { FileBlobIndexEntry } from "../../persistence/file-cache/blob-index";

const ACTION = "btn btn-small file-action";

/**
 * More than styling: isFinished reads "done" from here, so a status moved into that class also
 * gains action buttons and, for images and videos, a preview. The Record type makes the compiler
 * ask for an entry when a status is added.
 */
const transferStatusClass: Record<TransferStatus, "idle" | "active" | "done" | "error"> = {
  offering: "idle",
  uploading: "active",
  downloading: "active",
  uploaded: "done",
  complete: "done",
  rejected: "error",
  error: "error",
};

/**
 * What the three kinds of row have in common. A Child may be false or null, which lets callers put
 * a condition in place of an element.
 */
interface Row {
  name: string;
  badge: FileBadge;
  className: string | false;
  status: { text: string; className: string };
  meta: readonly Child[];
  actions: readonly Child[];
  preview?: Child;
  progress?: Child;
}

/**
 * A display name of nothing but spaces trims to an empty string and gives way to the id; an empty
 * id gives way to UNKNOWN_PEER.
 */
export function filesPeerName({ profiles }: AppState, userId: string): string {
  return profiles[userId]?.display_name?.trim() || userId || UNKNOWN_PEER;
}

/**
 * Boards are searched before groups, and a room found in neither still gets a line with its id,
 * such as "Комната: r1".
 */
export function roomLabel(state: AppState, roomId: string): string {
  const board = findRoom(state, "board", roomId);
  if (board) return `Доска: ${board.name || roomId}`;
  const group = findRoom(state, "group", roomId);
  return group ? `Чат: ${group.name || roomId}` : `Комната: ${roomId}`;
}

const metaLine = (...content: readonly Child[]) => buildBlock("file-meta", ...content);
const sizeLine = (size: number) => metaLine(`Размер: ${formatFileSize(size)}`);
const isFinished = ({ status }: FileTransfer) => transferStatusClass[status] === "done";
const isVisual = ({ kind }: FileBadge) => kind === "image" || kind === "video";

function renderRow({ name, badge, className, status, meta, actions, preview, progress }: Row): HTMLElement {
  const iconClasses = `file-icon file-icon-${badge.kind}`;
  const icon = buildElement("span", { class: iconClasses, "aria-hidden": true }, [badge.label]);
  // Hands the hue to the stylesheet as a custom property, so that kinds of file need no colour
  // rule each.
  icon.style.setProperty("--file-h", String(badge.hue));
  const chip = buildElement("span", { class: `chip file-status file-status-${status.className}` }, [status.text]);
  const title = buildBlock(
    "file-title",
    icon,
    buildBlock("file-title-main", buildBlock("file-name ellipsis", name), chip),
  );
  return buildBlock(
    classNames("file-row", `file-row-${badge.kind}`, className),
    preview,
    buildBlock("file-main", title, buildBlock("file-meta-grid", ...meta), progress),
    buildBlock("file-actions", ...actions),
  );
}

/**
 * The click is handled by whoever routes "open-peer-profile", which finds the user in
 * data-peer-id.
 */
function renderPeerLink(state: AppState, peer: string): HTMLElement {
  const name = filesPeerName(state, peer);
  const attributes = { "data-action": "open-peer-profile", "data-peer-id": peer, title: `Открыть профиль: ${name}` };
  // Trimmed because an empty handle label would leave a space at the end.
  const text = `${name} ${getUserHandleLabel(state, peer)}`.trim();
  return buildElement("button", { class: "file-peer-link", type: "button", ...attributes }, [text]);
}

/**
 * An empty or unknown peer has no profile to open, so the label stands without a link.
 */
function peerLine(state: AppState, label: string, peer: string): HTMLElement {
  return peer && peer !== UNKNOWN_PEER ? metaLine(`${label} `, renderPeerLink(state, peer)) : metaLine(label);
}

/**
 * A file sent to a room names just the room, one sent to a person names the person, and a received
 * one names its sender as well as the room, if there is one. Missing lists of recipients count as
 * empty and give no line.
 */
function transferMeta(state: AppState, transfer: FileTransfer): Child[] {
  const { direction, peer, room, size, acceptedBy = [], receivedBy = [] } = transfer;
  // Null without a room, which is what lets the outgoing case fall through to the peer.
  const roomLine = (label: string) => (room ? metaLine(`${label} ${roomLabel(state, room)}`) : null);
  return [
    ...(direction === "out"
      ? [roomLine("Куда:") ?? peerLine(state, "Кому:", peer)]
      : [roomLine("Канал:"), peerLine(state, "От:", peer)]),
    sizeLine(size),
    acceptedBy.length > 0 && metaLine(`Приняли: ${acceptedBy.join(", ")}`),
    receivedBy.length > 0 && metaLine(`Получили: ${receivedBy.join(", ")}`),
  ];
}

/**
 * Without an id there is nothing to ask for, so the button gets no action at all.
 */
function downloadAction(fileId: string | null) {
  return fileId ? { "data-action": "file-download", "data-file-id": fileId } : {};
}

/**
 * A window shows only what cannot run script, and a PDF only where the browser has a reader. An iPhone's home-screen app has
 * no window to show anything in. Whatever else is "opened" gets saved.
 */
export function openingAttributes(url: string, name: string) {
  // An address with no known blob behind it has an empty type, and the decision below rests on
  // that.
  const type = blobOfObjectUrl(url)?.type ?? "";
  const canShow = !isIosStandalone() && isPassiveType(type) && (hasPdfReader() || !isPdfFile(name, type));
  // The new window gets no handle on this page and isn't told where it was opened from.
  return canShow ? { href: url, target: "_blank", rel: "noopener noreferrer" } : { href: url, download: name };
}

/**
 * With a usable address the bytes can be had directly, so plain links open or save them. Without
 * one, the button asks for a download by id, and a transfer that lacks an id too gets no button.
 */
function transferActions({ id, name, url }: FileTransfer, badge: FileBadge): Child[] {
  const link = sanitizeMediaUrl(url);
  const classes = `${ACTION} file-action-download`;
  if (!link)
    return [id && buildElement("button", { class: classes, type: "button", ...downloadAction(id) }, ["Скачать"])];
  return [
    isVisual(badge) && buildElement("a", { class: ACTION, ...openingAttributes(link, name) }, ["Открыть"]),
    buildElement("a", { class: classes, href: link, download: name }, ["Скачать"]),
  ];
}

/**
 * Whatever isn't an image is built as a video, so callers must pass just these two kinds;
 * hasPreview sees to that. Without a source, a label of the kind fills the space.
 */
function previewMedia(name: string, { kind }: FileBadge, source: string | null): Child[] {
  const renderPlaceholder = () => buildElement("span", { class: "file-preview-placeholder" }, [fileKindLabel(kind)]);
  if (!source) return [renderPlaceholder()];
  if (kind === "image") {
    const attributes = { class: "file-preview-media file-preview-img", alt: name, loading: "lazy", src: source };
    // The placeholder is passed as a function, so that one is built only if the image has to be
    // replaced.
    return [unlessHuge(buildElement("img", attributes), renderPlaceholder)];
  }
  // Fetches little more than length and dimensions ahead of time, and keeps iPhones from going to
  // full screen.
  const attributes = { src: source, preload: "metadata", playsinline: "" };
  const video = buildElement("video", { class: "file-preview-media file-preview-video", ...attributes });
  // Set as a property, because the attribute governs just the initial state and has no effect when
  // added to an existing element.
  video.muted = true;
  return [video, buildElement("span", { class: "file-preview-overlay icon-only", "aria-hidden": true }, ["▶"])];
}

function renderPreview({ id, name, url }: FileTransfer, badge: FileBadge, cachedUrl: string | null): HTMLElement {
  const attributes = { class: "file-preview", type: "button", "aria-label": `Скачать: ${name}`, ...downloadAction(id) };
  // The transfer's own address comes first and the cached one stands in for it. The SVG filter
  // covers both, and if it leaves nothing the placeholder is shown.
  return buildElement("button", attributes, previewMedia(name, badge, withoutSvg(sanitizeMediaUrl(url) ?? cachedUrl)));
}

/**
 * A photo at status "downloading" has no preview yet; the same photo at "complete" has one.
 */
export function hasPreview(transfer: FileTransfer): boolean {
  return isFinished(transfer) && isVisual(fileBadge(transfer.name, transfer.mime));
}

/** `cachedUrl` shows a file whose bytes are on the device but not in memory. */
export function renderTransferRow(state: AppState, transfer: FileTransfer, cachedUrl: string | null): HTMLElement {
  const { name, mime, status } = transfer;
  const badge = fileBadge(name, mime);
  // Buttons wait until the transfer is finished, while the progress renderer is asked at any
  // status and decides for itself what to show.
  return renderRow({
    name,
    badge,
    className: status === "error" ? "is-error" : isFinished(transfer) && "is-complete",
    status: { text: formatTransferStatus(transfer), className: transferStatusClass[status] },
    meta: transferMeta(state, transfer),
    actions: isFinished(transfer) ? transferActions(transfer, badge) : [],
    preview: hasPreview(transfer) && renderPreview(transfer, badge, cachedUrl),
    progress: renderFileProgress(transfer),
  });
}

export interface OfferAnswers {
  onFileOfferAccept: (fileId: string) => void;
  onFileOfferReject: (fileId: string) => void;
}

/**
 * No MIME type is passed on for an offer, so its badge rests on the name. The sender appears as a
 * bare id and not as a profile link.
 */
export function renderOfferRow(state: AppState, offer: FileOffer, answers: OfferAnswers): HTMLElement {
  const { id, name, from, room, size } = offer;
  return renderRow({
    name,
    badge: fileBadge(name, null),
    className: "file-row-offer",
    status: { text: "Новое", className: "idle" },
    meta: [metaLine(`От: ${from || UNKNOWN_PEER}`), room && metaLine(roomLabel(state, room)), sizeLine(size)],
    actions: [
      buildButton(`${ACTION} btn-primary file-action-accept`, "Принять", () => answers.onFileOfferAccept(id)),
      buildButton(`${ACTION} btn-danger file-action-reject`, "Отклонить", () => answers.onFileOfferReject(id)),
    ],
  });
}

/**
 * The name shown, which is the file id if none was stored, is also the one passed to onUse, so a
 * file is saved under the name its row bears. A size of 0 gives no size line.
 */
export function renderCachedRow(entry: FileBlobIndexEntry, onUse: (name: string, mode: "open" | "download") => void) {
  const name = entry.name ?? entry.fileId;
  return renderRow({
    name,
    badge: fileBadge(name, entry.mime),
    className: "file-row-cached",
    status: { text: "В кэше", className: "done" },
    meta: [metaLine(`Кэш: ${formatTransferGroupTime(entry.ts)}`), entry.size > 0 && sizeLine(entry.size)],
    actions: [
      buildButton(ACTION, "Открыть", () => onUse(name, "open")),
      buildButton(`${ACTION} btn-primary`, "Скачать", () => onUse(name, "download")),
    ],
  });
}
