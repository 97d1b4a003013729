// Lays an album out as a mosaic. Up to four pictures get a hand-made arrangement in a frame that is at most
// as high as it is wide. Below, W is the frame's width, M the narrowest column and S the gap.

import {
  type AlbumLayoutItem,
  type AlbumLayoutOptions,
  type AlbumLayoutResult,
  AlbumSide,
  averageRatio,
  tile,
} from "./mosaic-geometry";
import { AlbumComplexLayouter } from "./mosaic-rows";

const { Top, Right, Bottom, Left } = AlbumSide;
const { min, max, round } = Math;

const MIN_FRAME_PX = 80;
/**
 * Used twice: as the floor for the `minWidth` option and as the least width of the middle tile in
 * a row of three.
 */
const MIN_COLUMN_PX = 60;
const WIDE_RATIO = 1.2;
const NARROW_RATIO = 0.8;
/**
 * A single ratio above this sends an album of two to four pictures to the row layout.
 */
const PANORAMA_RATIO = 2;
/** Two wide pictures are stacked when they are this wide on average, and the second is hardly the wider one. */
const STACKED_AVERAGE_RATIO = 1.4;
/**
 * Ratios 1.3 and 1.6 differ by more than this, so they stand side by side.
 */
const STACKED_RATIO_STEP = 0.2;
const TOP_TILE_SHARE = 0.66;

type ItemSize = { w: number; h: number };
/**
 * Fixed lengths spare the layouts any check for a missing ratio; `layoutByHand` builds these after
 * its own checks.
 */
type Two = [number, number];
type Three = [number, number, number];
type Four = [number, number, number, number];

const isWide = (ratio: number) => ratio > WIDE_RATIO;
const isNarrow = (ratio: number) => ratio < NARROW_RATIO;
/**
 * The limits are exclusive: exactly 0.8 or 1.2 still counts as square.
 */
const isSquare = (ratio: number) => !isWide(ratio) && !isNarrow(ratio);

function countRatios(sizes: readonly ItemSize[]): number[] {
  return sizes.map(({ w, h }) => w / h);
}

/**
 * Picks an arrangement by the number and shapes of the pictures, and falls back to rows where none
 * fits. Positions are in pixels from the frame's top left corner.
 */
class AlbumMosaicLayouter {
  private readonly ratios: readonly number[];
  private readonly frame: AlbumLayoutOptions;

  constructor(sizes: readonly ItemSize[], frame: AlbumLayoutOptions) {
    this.ratios = countRatios(sizes);
    this.frame = frame;
  }

  layout(): AlbumLayoutItem[] {
    const byHand = this.layoutByHand();
    // A picture that is little more than a strip can squeeze a neighbour to nothing; the rows crop it instead.
    if (byHand?.every(({ geometry }) => geometry.width > 0 && geometry.height > 0)) return byHand;
    // Reached as well when `layoutByHand` gives null: for five or more pictures, a panorama or a
    // middle tile that is too narrow.
    return new AlbumComplexLayouter(this.ratios, this.frame).layout();
  }

  private layoutByHand(): AlbumLayoutItem[] | null {
    const [r0, r1, r2, r3] = this.ratios;
    if (r0 === undefined) return [];
    // Comes before the panorama test, so a single picture keeps its shape however wide it is.
    if (r1 === undefined) return this.layoutOne(r0);
    if (this.ratios.length > 4 || this.ratios.some((ratio) => ratio > PANORAMA_RATIO)) return null;
    if (r2 === undefined) return this.layoutTwo([r0, r1]);
    if (r3 === undefined) return this.layoutThree([r0, r1, r2]);
    return this.layoutFour([r0, r1, r2, r3]);
  }

  /**
   * The height follows from the ratio alone and is not rounded: 16/9 at 420 gives 236.25.
   */
  private layoutOne(ratio: number) {
    const { maxWidth: W } = this.frame;
    return [tile(0, 0, W, W / ratio, Left | Top | Right | Bottom)];
  }

  private layoutTwoTopBottom([r0, r1]: Two) {
    const { maxWidth: W, spacing: S } = this.frame;
    // The flattest picture sets the height for both, up to half the frame. Two of 1.5 at 420 would
    // be 280 high, so the half, 209.5, wins and is rounded to 210.
    const height = round(min(W / r0, W / r1, (W - S) / 2));
    return [tile(0, 0, W, height, Left | Top | Right), tile(0, height + S, W, height, Left | Bottom | Right)];
  }

  private layoutSideBySide([r0, r1]: Two, rightWidth: number) {
    const { maxWidth: W, spacing: S } = this.frame;
    const leftWidth = W - rightWidth - S;
    // The lower of the two natural heights serves both tiles, which keeps their bottom edges
    // level.
    const height = min(W, round(min(leftWidth / r0, rightWidth / r1)));
    return [
      tile(0, 0, leftWidth, height, Top | Left | Bottom),
      tile(leftWidth + S, 0, rightWidth, height, Top | Right | Bottom),
    ];
  }

  private layoutTwoLeftRightEqual(ratios: Two) {
    const { maxWidth: W, spacing: S } = this.frame;
    return this.layoutSideBySide(ratios, (W - S) / 2);
  }

  private layoutTwoLeftRight(ratios: Two) {
    const [r0, r1] = ratios;
    const { maxWidth: W, minWidth: M, spacing: S } = this.frame;
    // The right tile's width at which both pictures are equally high: (W - S) * r1 / (r0 + r1).
    const atEqualHeights = (W - S) / r0 / (1 / r0 + 1 / r1);
    // The right tile gets at least 40 percent, but must leave the left one 1.5 columns. For 2/3
    // and 1.5 at 420, equal heights ask for 290; the limit of 269 wins and leaves 150 on the left.
    return this.layoutSideBySide(ratios, min(round(max(0.4 * (W - S), atEqualHeights)), W - S - round(1.5 * M)));
  }

  private layoutTwo(ratios: Two) {
    const [r0, r1] = ratios;
    const bothWide = ratios.every(isWide);
    if (bothWide && averageRatio(ratios) > STACKED_AVERAGE_RATIO && r1 - r0 < STACKED_RATIO_STEP) {
      return this.layoutTwoTopBottom(ratios);
    }
    return bothWide || ratios.every(isSquare) ? this.layoutTwoLeftRightEqual(ratios) : this.layoutTwoLeftRight(ratios);
  }

  private layoutThreeLeftAndOther([r0, r1, r2]: Three) {
    const { maxWidth: W, minWidth: M, spacing: S } = this.frame;
    // Splits the height so that both right tiles would be equally wide at their own ratios. Two
    // squares at 420 get 210 below and 209 above.
    const lower = round(min((W - S) / 2, (r1 * (W - S)) / (r2 + r1)));
    const upper = W - lower - S;
    const right = max(M, round(min((W - S) / 2, lower * r2, upper * r1)));
    // The first picture takes its natural width at full height if the right column leaves that
    // much. A slimmer one makes the mosaic narrower than the frame.
    const left = min(round(W * r0), W - S - right);
    return [
      tile(0, 0, left, W, Top | Left | Bottom),
      tile(left + S, 0, right, upper, Top | Right),
      tile(left + S, upper + S, right, lower, Bottom | Right),
    ];
  }

  private topTileHeight(ratio: number): number {
    const { maxWidth: W, spacing: S } = this.frame;
    // The cap keeps room for the row below: 1.5 at 420 would be 280 high, gets 277 and leaves 142
    // after the gap.
    return round(min(W / ratio, (W - S) * TOP_TILE_SHARE));
  }

  private layoutThreeTopAndOther([r0, r1, r2]: Three) {
    const { maxWidth: W, spacing: S } = this.frame;
    const top = this.topTileHeight(r0);
    const half = (W - S) / 2;
    const height = min(W - top - S, round(min(half / r1, half / r2)));
    return [
      tile(0, 0, W, top, Left | Top | Right),
      tile(0, top + S, half, height, Bottom | Left),
      tile(half + S, top + S, half, height, Bottom | Right),
    ];
  }

  private layoutThree(ratios: Three) {
    // The first picture alone decides, so the order of the album matters.
    return isNarrow(ratios[0]) ? this.layoutThreeLeftAndOther(ratios) : this.layoutThreeTopAndOther(ratios);
  }

  /** Null when the middle tile, which gets what the other two leave, would be a sliver. */
  private layoutFourTopAndOther([r0, r1, r2, r3]: Four) {
    const { maxWidth: W, minWidth: M, spacing: S } = this.frame;
    const top = this.topTileHeight(r0);
    const room = W - 2 * S;
    const rowHeight = round(room / (r1 + r2 + r3));
    const left = max(M, round(min(room * 0.4, rowHeight * r1)));
    const right = round(max(M, room * 0.33, rowHeight * r3));
    const middle = room - left - right;
    // Ratios 1.5, 0.45, 0.45 and 2 at 340 have 338 px of room; the left tile takes 100 and the
    // right one 234, which leaves 4, so the rows take over.
    if (middle < MIN_COLUMN_PX) return null;
    const height = min(W - top - S, rowHeight);
    return [
      tile(0, 0, W, top, Left | Top | Right),
      tile(0, top + S, left, height, Bottom | Left),
      tile(left + S, top + S, middle, height, Bottom),
      tile(left + middle + 2 * S, top + S, right, height, Right | Bottom),
    ];
  }

  private layoutFourLeftAndOther([r0, r1, r2, r3]: Four) {
    const { maxWidth: W, minWidth: M, spacing: S } = this.frame;
    const left = round(min(W * r0, (W - S) * 0.6));
    // The width at which the three right pictures, stacked at their own ratios, fill the height.
    // Three squares at 420 get 418 / 3, rounded to 139.
    const column = round((W - 2 * S) / (1 / r1 + 1 / r2 + 1 / r3));
    // Only two heights are rounded here; the last tile takes the remainder, 140 for those squares.
    // An extremely slim picture can bring the column to 0, and `layout` then rejects the tiles
    // without height.
    const [upper, middle] = [round(column / r1), round(column / r2)];
    const right = max(M, min(W - left - S, column));
    return [
      tile(0, 0, left, W, Top | Left | Bottom),
      tile(left + S, 0, right, upper, Top | Right),
      tile(left + S, upper + S, right, middle, Right),
      tile(left + S, upper + middle + 2 * S, right, W - upper - middle - 2 * S, Bottom | Right),
    ];
  }

  private layoutFour(ratios: Four) {
    return isWide(ratios[0]) ? this.layoutFourTopAndOther(ratios) : this.layoutFourLeftAndOther(ratios);
  }
}

/** One rectangle for each size, or none at all when there are too many. */
export function computeAlbumLayout(sizes: readonly ItemSize[], options: AlbumLayoutOptions): AlbumLayoutResult {
  // Rounding the options and raising them to their floors first lets the layouts count on a usable
  // frame and a gap that is not negative.
  const layout = new AlbumMosaicLayouter(sizes, {
    maxWidth: max(MIN_FRAME_PX, round(options.maxWidth)),
    minWidth: max(MIN_COLUMN_PX, round(options.minWidth)),
    spacing: max(0, round(options.spacing)),
  }).layout();
  // Measured from the tiles, as a mosaic may be narrower than its frame. The leading 0 gives an
  // empty layout the size 0 instead of -Infinity.
  return {
    width: max(0, ...layout.map(({ geometry }) => geometry.x + geometry.width)),
    height: max(0, ...layout.map(({ geometry }) => geometry.y + geometry.height)),
    layout,
  };
}
