/*
 * Draws what stands below a picture or video: the caption, and for an album a counter and a rail
 * of thumbnails. Data goes one way: `viewerRailItems` reads the state and turns the album into
 * plain records, and `renderViewerFooter` makes elements of them without seeing the state. A click
 * on a thumbnail hands its message back through `onOpenAt`.
 */
import { renderLinkifiedText } from "../../../chat/text/linkified-text";
import { buildElement, classNames, presentIf } from "../../../core/dom/build-element";
import { fileKindLabel } from "../../../core/format/files/file-badge";
import type { AppState } from "../../../core/model/app-state";
import { UNNAMED_FILE } from "../../../core/model/files";
import { type ChatMessage, fileOf } from "../../../core/model/message";
import { sanitizeMediaUrl } from "../../../core/platform/network/urls";
import { unlessHuge, withoutSvg } from "../../../core/platform/object-urls";
import { findTransfer } from "../../transfers/known-file";
import { mediaKindOfMessage, resolveMediaAlbum } from "../media-album";
import type { ViewedMessage } from "../viewed-message";

/**
 * `message` is what a click reports. A null `thumbUrl` is a normal case and leads to a text
 * placeholder.
 */
interface ViewerRailItem {
  message: ChatMessage;
  name: string;
  kind: "image" | "video";
  thumbUrl: string | null;
  active: boolean;
}

interface FooterOptions {
  captionText: string;
  railItems: readonly ViewerRailItem[];
  onOpenAt: (message: ChatMessage) => void;
}

/** Empty unless the viewed message is one of an album. */
export function viewerRailItems(state: AppState, viewed: ViewedMessage): ViewerRailItem[] {
  const album = resolveMediaAlbum(viewed.lines, viewed.index);
  if (album?.kind !== "album") return [];
  // `flatMap` lets an index drop out by returning an empty list, which happens when there is no
  // message or it is neither picture nor video. The counter later counts what is left, not the
  // album's indices.
  return album.indices.flatMap((index) => {
    const message = viewed.lines[index];
    const kind = mediaKindOfMessage(message);
    if (!message || !kind) return [];
    // The file id leads to a preview in two steps: the stored thumbnail first, then the url of a
    // known transfer. The second step is for images only, as a video's own file cannot serve as
    // the source of an `img`.
    const { name, fileId = "" } = fileOf(message) ?? {};
    const thumbUrl = withoutSvg(
      sanitizeMediaUrl(state.fileThumbs[fileId]?.url) ??
        (kind === "image" ? sanitizeMediaUrl(findTransfer(state, fileId)?.url) : null),
    );
    // `||` also replaces an empty name, which `??` would let through. `active` compares positions
    // in `viewed.lines`, not places within the album.
    return { message, name: name || UNNAMED_FILE, kind, thumbUrl, active: index === viewed.index };
  });
}

/**
 * Counts from one: with the third of five items active, `indexOf` gives 2 and the text ends in "3
 * из 5". With no active item the text is empty.
 */
function albumCounterText(items: readonly ViewerRailItem[]): string {
  const active = items.find((item) => item.active);
  return active ? `${fileKindLabel(active.kind)} ${items.indexOf(active) + 1} из ${items.length}` : "";
}

export function renderViewerCaption(text: string): HTMLElement {
  return buildElement("div", { class: "viewer-caption" }, [
    buildElement("div", { class: "viewer-caption-body" }, renderLinkifiedText(text)),
  ]);
}

/**
 * The placeholder is a function because it serves two cases: no url at all, and the fallback given
 * to `unlessHuge`. `alt` is empty since the button around the picture already has a label.
 */
function renderRailThumb({ kind, thumbUrl }: ViewerRailItem): HTMLElement {
  const renderPlaceholder = () =>
    buildElement("span", { class: "viewer-rail-thumb viewer-rail-thumb-empty" }, [fileKindLabel(kind)]);
  if (!thumbUrl) return renderPlaceholder();
  const attributes = { class: "viewer-rail-thumb", alt: "", loading: "lazy", src: thumbUrl };
  return unlessHuge(buildElement("img", attributes), renderPlaceholder);
}

/**
 * The active item is disabled, so the file on screen cannot be opened once more from the rail.
 */
function renderRailItem(item: ViewerRailItem, onOpenAt: FooterOptions["onOpenAt"]): HTMLElement {
  const isVideo = item.kind === "video";
  const button = buildElement(
    "button",
    {
      class: classNames("viewer-rail-item", item.active && "active", isVideo && "viewer-rail-item-video"),
      type: "button",
      title: item.name,
      "aria-label": `Открыть: ${item.name}`,
      disabled: presentIf(item.active),
    },
    [renderRailThumb(item), isVideo && buildElement("span", { class: "viewer-rail-video-badge icon-only" }, ["▶"])],
  );
  button.addEventListener("click", () => onOpenAt(item.message));
  return button;
}

/**
 * Null when there is neither caption nor rail, so no empty shell is drawn.
 */
export function renderViewerFooter({ captionText, railItems, onOpenAt }: FooterOptions): HTMLElement | null {
  const hasRail = railItems.length > 0;
  if (!captionText && !hasRail) return null;
  const classes = classNames(
    "viewer-footer-shell",
    captionText && "viewer-footer-shell-has-caption",
    hasRail && "viewer-footer-shell-has-rail",
  );
  // Counter and buttons are made even without a rail; they come out empty then, and `hasRail`
  // keeps them out of the shell.
  const counter = buildElement("span", { class: "viewer-footer-counter" }, [albumCounterText(railItems)]);
  const buttons = railItems.map((item) => renderRailItem(item, onOpenAt));
  return buildElement("div", { class: classes }, [
    buildElement("div", { class: "viewer-footer-main" }, [
      hasRail && buildElement("div", { class: "viewer-footer-context" }, [counter]),
      captionText !== "" && renderViewerCaption(captionText),
    ]),
    hasRail && buildElement("div", { class: "viewer-rail" }, buttons),
  ]);
}
