/** The edges of the frame that a tile touches, as bits. */
export const AlbumSide = { Top: 1, Right: 2, Bottom: 4, Left: 8 } as const;

/** In pixels. */
export interface AlbumLayoutOptions {
  maxWidth: number;
  /** The narrowest that a column should get. */
  minWidth: number;
  spacing: number;
}

export interface AlbumLayoutItem {
  geometry: { x: number; y: number; width: number; height: number };
  sides: number;
}

export interface AlbumLayoutResult {
  width: number;
  height: number;
  layout: AlbumLayoutItem[];
}

export function tile(x: number, y: number, width: number, height: number, sides: number): AlbumLayoutItem {
  return { geometry: { x, y, width, height }, sides };
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, each) => total + each, 0);
}

/** Not the plain mean: the sum starts at 1, and the thresholds of the layouts are tuned to that. */
export function averageRatio(ratios: readonly number[]): number {
  return (1 + sum(ratios)) / ratios.length;
}
