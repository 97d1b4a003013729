/*
 * Pins the album layout to exact rectangles for chosen shapes, then checks thousands of generated
 * ones for size, width and overlap. The helpers give each picture a height of 1, so that its width
 * is its ratio, and use a gap of 1 and a narrowest column of 100.
 */
import { expect, test } from "vitest";
import { computeAlbumLayout } from "./mosaic-layout";

function mosaic(ratios: number[], maxWidth = 420) {
  const sizes = ratios.map((w) => ({ w, h: 1 }));
  return computeAlbumLayout(sizes, { maxWidth, minWidth: 100, spacing: 1 });
}

/**
 * Each tile becomes "x y width height", in pixels.
 */
const rectangles = (ratios: number[], maxWidth?: number) =>
  mosaic(ratios, maxWidth).layout.map(({ geometry }) => Object.values(geometry).join(" "));

test.each([
  ["one wide picture", [16 / 9], ["0 0 420 236.25"]],
  ["two squares", [1, 1], ["0 0 209.5 210", "210.5 0 209.5 210"]],
  ["two wide pictures", [1.5, 1.5], ["0 0 420 210", "0 211 420 210"]],
  ["a narrow and a wide picture", [2 / 3, 1.5], ["0 0 150 179", "151 0 269 179"]],
  ["a panorama and a square", [3, 1], ["0 0 420 153", "0 154 420 420"]],
  ["a narrow picture and two squares", [0.6, 1, 1], ["0 0 210 420", "211 0 209 209", "211 210 209 210"]],
  ["a wide picture and two squares", [1.5, 1, 1], ["0 0 420 277", "0 278 209.5 142", "210.5 278 209.5 142"]],
  [
    "five squares",
    [1, 1, 1, 1, 1],
    ["0 0 210 210", "211 0 209 210", "0 211 139 139", "140 211 139 139", "280 211 140 139"],
  ],
])("%s", (_, ratios, expected) => {
  expect(rectangles(ratios)).toEqual(expected);
});

test("a mosaic narrower than its frame is not stretched, and its tiles know their edges", () => {
  const { width, height, layout } = mosaic([0.6, 1, 1, 1]);
  expect([width, height]).toEqual([391, 420]);
  // Sums of the side bits: 13 is top, bottom and left, 3 is top and right, 2 is right, 6 is right
  // and bottom.
  expect(layout.map(({ sides }) => sides)).toEqual([13, 3, 2, 6]);
});

test("twelve squares make four rows of three, and thirteen make no mosaic", () => {
  // Three squares in 340 px are 112.67 high, rounded to 113; the last one gets the 112 px left
  // over.
  expect(rectangles(Array(12).fill(1), 340).slice(-3)).toEqual(["0 342 113 113", "114 342 113 113", "228 342 112 113"]);
  expect(rectangles(Array(13).fill(1))).toEqual([]);
});

test("no picture is squeezed into a sliver between two others", () => {
  const widths = mosaic([1.5, 0.45, 0.45, 2], 340).layout.map(({ geometry }) => geometry.width);
  expect(Math.min(...widths)).toBeGreaterThanOrEqual(60);
});

test("any 2 to 12 shapes get tiles of positive size that stay in the frame and do not overlap", () => {
  let seed = 1;
  const random = () => {
    // A fixed seed yields the same shapes on each run, so a failure can be repeated.
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
  for (let round = 0; round < 6000; round += 1) {
    const frameWidth = round % 2 ? 340 : 420;
    // Squaring favours small albums, which have the hand-made layouts.
    const count = 2 + Math.floor(random() ** 2 * 11);
    const ratios = Array.from({ length: count }, () => 0.001 + 3 * random() ** (1 + (round % 3)));
    const tiles = mosaic(ratios, frameWidth).layout.map(({ geometry }) => geometry);
    // Only the width is held to the frame, since rows may stand higher than it is wide. Tiles may
    // touch.
    const sound = tiles.every(
      (a, index) =>
        a.width > 0 &&
        a.height > 0 &&
        a.x + a.width <= frameWidth &&
        tiles.slice(0, index).every((b) => a.x >= b.x + b.width || a.y >= b.y + b.height || b.x >= a.x + a.width),
    );
    expect(sound && tiles.length === count, `${ratios} at ${frameWidth}`).toBe(true);
  }
});
