import { buildElement } from "../../core/dom/build-element";
import { setChildren } from "../../core/dom/reconcile";
import { captionOf } from "../../core/format/message-preview";
import { applyMessageDataAttributes } from "../bubble/message-attributes";
import { renderAttachFooter, renderMessageMeta } from "../bubble/message-meta";
import { renderMessageRef } from "../bubble/message-ref";
import { renderReactionsBar } from "../bubble/reactions-bar";
import { renderMessageSelectToggle } from "../bubble/select-toggle";
import { applySenderAccent, type MessagePeople, renderSenderAvatar, renderSenderLine } from "../bubble/sender";
import { renderMediaOverlayControls } from "../media/media-overlay";
import { resolvePreviewAspectRatio } from "../media/media-shape";
import { renderVisualPreview } from "../media/preview-button";
import { renderMessageText } from "../text/message-text";
import { type AlbumRun, type AlbumRunItem, lastAlbumItem } from "./album-run";
import { type AlbumLayoutItem, type AlbumLayoutOptions, type AlbumLayoutResult, AlbumSide } from "./mosaic-geometry";
import { computeAlbumLayout } from "./mosaic-layout";

const EDGE_ATTRIBUTES = {
  "data-album-edge-top": AlbumSide.Top,
  "data-album-edge-right": AlbumSide.Right,
  "data-album-edge-bottom": AlbumSide.Bottom,
  "data-album-edge-left": AlbumSide.Left,
};

interface AlbumSurfaceOptions {
  boardUi: boolean;
  selectionMode: boolean;
  /** Every item is selected. */
  selected: boolean;
  partial: boolean;
  albumLayout: AlbumLayoutOptions;
}

/** The people are those of the first message. */
export interface AlbumContent extends MessagePeople {
  items: AlbumRun;
  opts: AlbumSurfaceOptions;
}

function renderAlbumToggle({ items, opts }: AlbumContent): HTMLElement | null {
  if (!opts.selectionMode) return null;
  const groupEndIdx = lastAlbumItem(items).idx;
  return renderMessageSelectToggle({ ...opts, selectionIdx: groupEndIdx, groupStartIdx: items[0].idx, groupEndIdx });
}

/** Only the ratio matters to the layout. A picture of unknown shape is laid out as a square. */
function sizeOf({ info }: AlbumRunItem) {
  return { w: resolvePreviewAspectRatio(info) ?? 1, h: 1 };
}

/** In percent, so that the mosaic shrinks as a whole in a bubble narrower than its frame. */
function placeTile(
  tile: HTMLElement,
  { geometry, sides }: AlbumLayoutItem,
  { width, height }: AlbumLayoutResult,
): void {
  const percent = (part: number, whole: number) => `${(part / whole) * 100}%`;
  tile.style.left = percent(geometry.x, width);
  tile.style.top = percent(geometry.y, height);
  tile.style.width = percent(geometry.width, width);
  tile.style.height = percent(geometry.height, height);
  for (const [attribute, side] of Object.entries(EDGE_ATTRIBUTES)) {
    if (sides & side) tile.setAttribute(attribute, "1");
  }
}

/** Each photo carries its own reactions, except the last one's: they stand below the album. */
function renderGrid(album: AlbumContent, caption: string, mosaic: AlbumLayoutResult): HTMLElement {
  const last = lastAlbumItem(album.items);
  const tiles = album.items.map(({ idx, msg, info }, position) => {
    const preview = renderVisualPreview(info, { msgIdx: idx, caption, inAlbum: true });
    const place = mosaic.layout[position];
    if (!preview || !place) return null;
    const reactions = idx === last.idx ? null : renderReactionsBar(msg);
    const tile = buildElement("div", { class: "chat-album-item", "data-msg-idx": idx }, [preview, reactions]);
    placeTile(tile, place, mosaic);
    return tile;
  });
  const overlay = renderMediaOverlayControls({ selectionBtn: renderAlbumToggle(album) });
  const attributes = { class: "chat-album-grid chat-album-grid-mosaic", "data-count": album.items.length };
  const grid = buildElement("div", attributes, [...tiles, overlay]);
  grid.style.aspectRatio = `${Math.round(mosaic.width)} / ${Math.round(mosaic.height)}`;
  return grid;
}

/** The caption stands for the photo that it was written under, and when it is selected, for the whole album. */
function renderCaption({ idx, msg }: AlbumRunItem, { items, opts }: AlbumContent): HTMLElement {
  const element = renderMessageText(captionOf(msg), { boardUi: opts.boardUi, isCaption: true });
  element.dataset.msgIdx = String(idx);
  element.dataset.msgGroupStart = String(items[0].idx);
  element.dataset.msgGroupEnd = String(lastAlbumItem(items).idx);
  return element;
}

/** The album speaks with its first message's sender and quote, and its last one's time and reactions. */
export function fillAlbumLine(line: HTMLElement, album: AlbumContent): void {
  const { items, sender, quoted } = album;
  const first = items[0].msg;
  const { msg: last, info: lastFile } = lastAlbumItem(items);
  // A run never holds two different captions.
  const captioned = items.find(({ msg }) => captionOf(msg));
  const caption = captioned ? captionOf(captioned.msg) : "";
  const reactions = renderReactionsBar(last);
  // A run is never longer than the layout can take, so every album is a mosaic.
  const mosaic = computeAlbumLayout(items.map(sizeOf), album.opts.albumLayout);
  const body = buildElement("div", { class: "msg-body" }, [
    renderSenderLine(sender),
    renderMessageRef(first, quoted),
    buildElement("div", { class: "chat-album-surface" }, [
      renderGrid(album, caption, mosaic),
      renderAttachFooter(captioned ? renderCaption(captioned, album) : null, renderMessageMeta(last, lastFile), true),
    ]),
    reactions,
  ]);
  setChildren(line, [renderSenderAvatar(sender), body]);
  line.setAttribute("data-msg-album-layout", "mosaic");
  line.style.setProperty("--chat-album-shell-width", `${Math.round(mosaic.width)}px`);
  applyMessageDataAttributes(line, first, {
    text: caption,
    file: items.every(({ info }) => info.isVideo) ? "video" : "image",
    footer: "stacked",
    hasReacts: reactions !== null,
    album: true,
  });
  applySenderAccent(line, sender);
}
