// The layout of five or more pictures, or of very wide ones: every split into two to four rows is tried.

import { clamp } from "../../core/numbers";
import { type AlbumLayoutItem, type AlbumLayoutOptions, AlbumSide, averageRatio, sum, tile } from "./mosaic-geometry";

const ROW_COUNTS = [2, 3, 4];
const MAX_PER_ROW = 3;
const TARGET_HEIGHT_PER_WIDTH = 4 / 3;
const PENALTY = 1.5;
/** Average ratios above which an album counts as wide, and below which as narrow. */
const WIDE_ALBUM = 1.1;
const NARROW_ALBUM = 0.85;

interface Row {
  ratios: number[];
  /** At which the row's pictures, side by side, fill the width exactly. */
  height: number;
}

function cropRatios(ratios: readonly number[]): number[] {
  const wide = averageRatio(ratios) > WIDE_ALBUM;
  return ratios.map((ratio) => (wide ? clamp(ratio, 1, 2.75) : clamp(ratio, 0.6667, 1)));
}

/** Every way to deal `count` items into rows that hold at least one each, and at most their limit. */
function splitsOf(count: number, [limit, ...later]: readonly number[]): number[][] {
  if (limit === undefined) return count === 0 ? [[]] : [];
  const firstRows = Array.from({ length: Math.min(limit, count) }, (_, index) => index + 1);
  return firstRows.flatMap((first) => splitsOf(count - first, later).map((rest) => [first, ...rest]));
}

function rowLimits(rowCount: number, narrow: boolean): number[] {
  return Array.from({ length: rowCount }, (_, row) => MAX_PER_ROW + Number(narrow && rowCount === 3 && row === 1));
}

export class AlbumComplexLayouter {
  /** Cropped, so that the album's pictures are all wide or all tall. */
  private readonly ratios: readonly number[];
  private readonly isNarrow: boolean;
  private readonly frame: AlbumLayoutOptions;

  constructor(ratios: readonly number[], frame: AlbumLayoutOptions) {
    this.ratios = cropRatios(ratios);
    this.isNarrow = averageRatio(ratios) < NARROW_ALBUM;
    this.frame = frame;
  }

  /** Empty for more pictures than four rows hold. */
  layout(): AlbumLayoutItem[] {
    const splits = ROW_COUNTS.flatMap((rowCount) => splitsOf(this.ratios.length, rowLimits(rowCount, this.isNarrow)));
    let best: Row[] | null = null;
    for (const rows of splits.map((split) => this.toRows(split))) {
      if (!best || this.score(rows) < this.score(best)) best = rows;
    }
    return this.placeRows(best ?? []);
  }

  private toRows(split: readonly number[]): Row[] {
    const { maxWidth, spacing } = this.frame;
    const left = [...this.ratios];
    return split.map((count) => {
      const taken = left.splice(0, count);
      return { ratios: taken, height: (maxWidth - (count - 1) * spacing) / sum(taken) };
    });
  }

  /** Lower is better: near the target height, with no low row, and no row fuller than the one below it. */
  private score(rows: readonly Row[]): number {
    const { maxWidth, minWidth, spacing } = this.frame;
    const heights = rows.map(({ height }) => height);
    const miss = Math.abs(sum(heights) + spacing * (rows.length - 1) - maxWidth * TARGET_HEIGHT_PER_WIDTH);
    const tooLow = Math.min(...heights) < minWidth;
    const topHeavy = rows.some(({ ratios }, row) => ratios.length > (rows[row + 1]?.ratios.length ?? Infinity));
    return miss * (tooLow ? PENALTY : 1) * (topHeavy ? PENALTY : 1);
  }

  private placeRows(rows: readonly Row[]): AlbumLayoutItem[] {
    const { maxWidth, spacing } = this.frame;
    const tiles: AlbumLayoutItem[] = [];
    let y = 0;
    for (const [row, { ratios, height }] of rows.entries()) {
      const rowSides = (row === 0 ? AlbumSide.Top : 0) | (row === rows.length - 1 ? AlbumSide.Bottom : 0);
      let x = 0;
      for (const [column, ratio] of ratios.entries()) {
        const last = column === ratios.length - 1;
        const width = last ? maxWidth - x : Math.round(ratio * height);
        const sides = rowSides | (column === 0 ? AlbumSide.Left : 0) | (last ? AlbumSide.Right : 0);
        tiles.push(tile(x, y, width, Math.round(height), sides));
        x += width + spacing;
      }
      y += Math.round(height) + spacing;
    }
    return tiles;
  }
}
