import { buildElement } from "../../core/dom/build-element";
import { setChildren } from "../../core/dom/reconcile";
import { captionFromText } from "../../core/format/message-preview";
import type { AppState } from "../../core/model/app-state";
import { applyMessageDataAttributes } from "../bubble/message-attributes";
import { renderAttachFooter, renderMessageMeta } from "../bubble/message-meta";
import { renderMessageRef } from "../bubble/message-ref";
import { renderReactionsBar } from "../bubble/reactions-bar";
import { renderMessageSelectToggle } from "../bubble/select-toggle";
import { applySenderAccent, describeSender, renderSenderAvatar, renderSenderLine } from "../bubble/sender";
import { renderMediaOverlayControls } from "../media/media-overlay";
import { renderVisualPreview } from "../media/preview-button";
import { renderMessageText } from "../text/message-text";
import { type AlbumRun, lastAlbumItem } from "./album-run";

/** In pixels. */
export interface AlbumLayoutOptions {
  maxWidth: number;
  minWidth: number;
  spacing: number;
}

interface AlbumSurfaceOptions {
  selectionMode: boolean;
  /** Every item is selected. */
  selected: boolean;
  partial: boolean;
  albumLayout: AlbumLayoutOptions;
}

export interface AlbumContent {
  state: AppState;
  items: AlbumRun;
  opts: AlbumSurfaceOptions;
}

function renderAlbumToggle({ items, opts }: AlbumContent): HTMLElement | null {
  if (!opts.selectionMode) return null;
  const groupEndIdx = lastAlbumItem(items).idx;
  return renderMessageSelectToggle({ ...opts, selectionIdx: groupEndIdx, groupStartIdx: items[0].idx, groupEndIdx });
}

function renderGrid(album: AlbumContent, caption: string): HTMLElement {
  const tiles = album.items.map(({ idx, info }) => {
    const preview = renderVisualPreview(info, { msgIdx: idx, caption, inAlbum: true });
    return preview && buildElement("div", { class: "chat-album-item", "data-msg-idx": idx }, [preview]);
  });
  const overlay = renderMediaOverlayControls({ selectionBtn: renderAlbumToggle(album) });
  return buildElement("div", { class: "chat-album-grid", "data-count": album.items.length }, [...tiles, overlay]);
}

/** The album speaks with its first message's sender and quote, and its last one's time and reactions. */
export function fillAlbumLine(line: HTMLElement, album: AlbumContent): void {
  const { state, items } = album;
  const first = items[0].msg;
  const last = lastAlbumItem(items).msg;
  const sender = describeSender(state, first);
  // A run never holds two different captions.
  const caption = items.map(({ msg }) => captionFromText(msg.text)).find(Boolean) ?? "";
  const captionElement = caption ? renderMessageText(caption, { isCaption: true }) : null;
  const reactions = renderReactionsBar(last);
  const body = buildElement("div", { class: "msg-body" }, [
    renderSenderLine(sender),
    renderMessageRef(state, first),
    buildElement("div", { class: "chat-album-surface" }, [
      renderGrid(album, caption),
      renderAttachFooter(captionElement, renderMessageMeta(last), true),
    ]),
    reactions,
  ]);
  setChildren(line, [renderSenderAvatar(sender), body]);
  line.dataset.msgAlbumLayout = "grid";
  applyMessageDataAttributes(line, first, {
    text: caption,
    file: items.every(({ info }) => info.isVideo) ? "video" : "image",
    footer: "stacked",
    hasReacts: reactions !== null,
    album: true,
  });
  applySenderAccent(line, sender);
}
