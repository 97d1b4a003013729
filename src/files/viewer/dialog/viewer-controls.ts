/*
 * Builds the buttons around an opened file: the action row in the header, the arrows beside the
 * stage and the row at the bottom. The exported functions draw from the same handlers, and a null
 * handler or download travels through as an empty child, so the caller settles what is offered
 * before anything is rendered. Nothing is kept here between calls; a change in the handlers needs
 * a new render.
 */
import { buildElement, type Child, presentIf } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import type { AlbumSteps } from "./image-gestures";

const CONTROLS = {
  prev: { glyph: "←", label: "Предыдущее медиа", className: "viewer-nav-btn viewer-nav-prev" },
  next: { glyph: "→", label: "Следующее медиа", className: "viewer-nav-btn viewer-nav-next" },
  jump: { glyph: "↩", label: "Перейти к сообщению", className: "viewer-jump-btn" },
  forward: { glyph: "↪", label: "Переслать", className: "viewer-forward-btn" },
  delete: { glyph: "🗑️", label: "Удалить", className: "viewer-delete-btn" },
  share: { glyph: "⤴", label: "Поделиться", className: "viewer-share-btn" },
  close: { glyph: "×", label: "Закрыть", className: "auth-close" },
};

type Handler = (() => void) | null;

interface Download {
  url: string;
  name: string;
  /** Set while `url` only stands in for the file: the click then fetches the file itself. */
  onFetch: Handler;
}

/** A control is drawn only when it has a handler. */
export interface ViewerHandlers extends AlbumSteps {
  onJump: Handler;
  onForward: Handler;
  canForward: boolean;
  onDelete: Handler;
  onShare: () => void;
  onClose: () => void;
  download: Download | null;
}

const labelled = (label: string) => ({ title: label, "aria-label": label });

/**
 * A null `onClick` is itself the result, and so leaves a gap in the row. `enabled` is a separate
 * matter: with a handler but `enabled` false the button stays visible and is disabled, as
 * "forward" is when `canForward` is false.
 */
function renderAction(name: keyof typeof CONTROLS, onClick: Handler, enabled = true): Child {
  const { glyph, label, className } = CONTROLS[name];
  const attributes = { ...labelled(label), disabled: presentIf(!enabled) };
  return onClick && buildButton(`btn btn-icon viewer-action-btn ${className}`, glyph, onClick, attributes);
}

function renderDownload({ url, name, onFetch }: Download, classes: string, text: string): HTMLElement {
  if (onFetch) return buildButton(classes, text, onFetch, labelled("Скачать"));
  return buildElement("a", { class: classes, href: url, download: name, ...labelled("Скачать") }, [text]);
}

/**
 * The order of the array is the order on screen. `zoomControls` are live elements that belong to
 * the stage's zoom, so they are placed here and not built anew.
 */
export function renderHeaderActions(handlers: ViewerHandlers, zoomControls: readonly HTMLElement[] = []): HTMLElement {
  const { download } = handlers;
  return buildElement("div", { class: "viewer-header-actions" }, [
    renderAction("prev", handlers.onPrev),
    renderAction("next", handlers.onNext),
    ...zoomControls,
    renderAction("jump", handlers.onJump),
    renderAction("forward", handlers.onForward, handlers.canForward),
    renderAction("delete", handlers.onDelete),
    renderAction("share", handlers.onShare),
    download && renderDownload(download, "btn btn-icon viewer-action-btn viewer-download-btn", "↓"),
    renderAction("close", handlers.onClose),
  ]);
}

/**
 * Shares glyph and label with the header's button for the same side, but not its `className`.
 * Returning early avoids an empty wrapper over the stage.
 */
export function renderSwitcher(side: "prev" | "next", onClick: Handler): Child {
  if (!onClick) return null;
  const { glyph, label } = CONTROLS[side];
  return buildElement("div", { class: `viewer-switcher viewer-switcher-${side}` }, [
    buildButton(`btn-icon viewer-switcher-btn viewer-switcher-btn-${side}`, glyph, onClick, labelled(label)),
  ]);
}

export function renderBottomRow({ download, onClose }: ViewerHandlers): HTMLElement {
  return buildElement("div", { class: "modal-actions viewer-actions" }, [
    download && renderDownload(download, "btn btn-primary", "Скачать"),
    buildButton("btn", "Закрыть", onClose),
  ]);
}
