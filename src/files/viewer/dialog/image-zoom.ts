import { buildButton } from "../../../core/dom/button";
import { clamp } from "../../../core/numbers";

const VIEWER_ZOOM_MAX = 4;
const VIEWER_ZOOM_STEP = 0.5;
const VIEWER_ZOOM_TAP_LEVEL = 2;

export interface Point {
  x: number;
  y: number;
}

function roundLevel(level: number): number {
  return Math.round(clamp(level, 1, VIEWER_ZOOM_MAX) / VIEWER_ZOOM_STEP) * VIEWER_ZOOM_STEP;
}

/** Zooming gives the image a larger size inside its scroller, so panning is plain scrolling. */
export function createImageZoom(image: HTMLImageElement, scroller: HTMLElement) {
  let level = 1;
  /** The size at which the image fits the stage; kept only while zoomed. */
  let base: { width: number; height: number } | null = null;

  const isZoomed = () => level > 1;
  const stepButton = (name: string, glyph: string, label: string, step: number) =>
    buildButton(`btn btn-icon viewer-action-btn viewer-zoom-btn ${name}`, glyph, () => applyViewerZoom(level + step), {
      title: label,
      "aria-label": label,
    });
  const zoomOut = stepButton("viewer-zoom-out", "−", "Уменьшить", -VIEWER_ZOOM_STEP);
  const zoomIn = stepButton("viewer-zoom-in", "+", "Увеличить", VIEWER_ZOOM_STEP);
  const levelButton = buildButton("btn viewer-action-btn viewer-zoom-btn viewer-zoom-level", "", toggle);

  function showLevel(): void {
    image.closest(".modal-viewer")?.classList.toggle("viewer-zoomed", isZoomed());
    levelButton.textContent = `${Math.round(level * 100)}%`;
    levelButton.title = isZoomed() ? "Сбросить масштаб" : "Увеличить";
    levelButton.setAttribute("aria-label", levelButton.title);
    zoomOut.disabled = !isZoomed();
    zoomIn.disabled = level === VIEWER_ZOOM_MAX;
  }

  function reset(): void {
    level = 1;
    base = null;
    showLevel();
    image.removeAttribute("style");
    scroller.scrollTo(0, 0);
  }

  /** Of an axis on which the image still fits, the middle is in view. */
  function centreInView(): Point {
    const centre = (scroll: number, visible: number, shown: number) => (scroll + Math.min(visible, shown) / 2) / level;
    return {
      x: centre(scroller.scrollLeft, scroller.clientWidth, image.offsetWidth),
      y: centre(scroller.scrollTop, scroller.clientHeight, image.offsetHeight),
    };
  }

  function centreOn({ x, y }: Point): void {
    scroller.scrollTo(
      Math.round(x * level - scroller.clientWidth / 2),
      Math.round(y * level - scroller.clientHeight / 2),
    );
  }

  /** `focus` is a point of the unzoomed image, and ends up in the middle of the stage. */
  function applyViewerZoom(requested: number, focus?: Point): void {
    const next = roundLevel(requested);
    if (next === 1) {
      reset();
      return;
    }
    const { width, height } = base ?? image.getBoundingClientRect();
    if (width <= 0 || height <= 0) return;
    const { x, y } = focus ?? centreInView();
    base = { width, height };
    level = next;
    showLevel();
    const scaled = (length: number) => `${Math.max(1, Math.round(length * level))}px`;
    Object.assign(image.style, { maxWidth: "none", maxHeight: "none", width: scaled(width), height: scaled(height) });
    requestAnimationFrame(() => centreOn({ x: clamp(x, 0, width), y: clamp(y, 0, height) }));
  }

  function toggle(focus?: Point): void {
    applyViewerZoom(isZoomed() ? 1 : VIEWER_ZOOM_TAP_LEVEL, focus);
  }

  /** The point of the unzoomed image that lies under a point of the screen. */
  function toImagePoint({ x, y }: Point): Point {
    const box = image.getBoundingClientRect();
    return { x: (x - box.left) / level, y: (y - box.top) / level };
  }

  showLevel();
  return {
    controls: [zoomOut, levelButton, zoomIn],
    getLevel: () => level,
    isZoomed,
    applyViewerZoom,
    toggle,
    toImagePoint,
  };
}

export type ImageZoom = ReturnType<typeof createImageZoom>;
