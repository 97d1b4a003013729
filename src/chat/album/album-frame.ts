import type { AlbumLayoutOptions } from "./mosaic-geometry";

const FRAME_WIDTH_PX = { mobile: 340, desktop: 420 };
const MIN_COLUMN_PX = 100;
const GAP_PX = 1;

/** A skin may set the frame and the gap of mosaics on the chat column. */
export function resolveAlbumLayoutOptions(chatColumn: Element, mobileUi: boolean): AlbumLayoutOptions {
  const style = getComputedStyle(chatColumn);

  function readPx(name: string, fallback: number): number {
    const value = Number(style.getPropertyValue(name).trim().replace(/px$/i, ""));
    return value > 0 ? Math.round(value) : fallback;
  }

  return {
    maxWidth: readPx("--chat-album-frame-max", FRAME_WIDTH_PX[mobileUi ? "mobile" : "desktop"]),
    minWidth: MIN_COLUMN_PX,
    spacing: readPx("--chat-album-gap", GAP_PX),
  };
}
