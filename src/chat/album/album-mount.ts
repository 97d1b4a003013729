/*
 * Gives an album its line at once and leaves the content to the media surface. The surface is
 * handed two ways to fill the same element: the real album, or a placeholder whose text tells
 * loading from failure.
 */
import { buildElement } from "../../core/dom/build-element";
import type { ChatMessage } from "../../core/model/message";
import { LINE_CLASSES } from "../bubble/message-attributes";
import { renderSkeletonAvatar } from "../lines/history-placeholders";
import { chatMediaSurface } from "../surfaces";
import type { AlbumContent } from "./album-line";

function renderAlbumPlaceholder(kind: ChatMessage["kind"], text: string): HTMLElement[] {
  const surface = {
    class: "chat-album-surface chat-album-surface-loading",
    role: "status",
    "aria-live": "polite",
    "aria-busy": true,
  };
  const label = buildElement("div", { class: `${LINE_CLASSES[kind]} msg-sys chat-album-loading-text` }, [text]);
  return [renderSkeletonAvatar(), buildElement("div", { class: "msg-body" }, [buildElement("div", surface, [label])])];
}

/**
 * The first message's kind sets the line's classes and the placeholder's, and the sender's name
 * labels the group.
 */
export function mountAlbumLine(album: AlbumContent): HTMLElement {
  const { kind } = album.items[0].msg;
  const className = `${LINE_CLASSES[kind]} msg-attach msg-album msg-album-loading`;
  const mount = buildElement("div", { class: className, role: "group", "aria-label": album.sender.name });
  chatMediaSurface.mount(mount, {
    draw: (surface) => surface.renderDeferredAlbumLineSurface({ mount, ...album }),
    drawStandIn: (failed) => {
      const text = failed ? "Не удалось загрузить альбом" : "Загрузка альбома...";
      // Replaces rather than appends, so a failure text takes the place of the loading one.
      mount.replaceChildren(...renderAlbumPlaceholder(kind, text));
    },
  });
  return mount;
}
