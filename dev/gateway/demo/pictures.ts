/*
 * Builds a landscape as SVG text and lets sharp turn it into a JPEG. The variant number picks the
 * colours, moves the sun and shifts the waves of the ridges, with nothing random in it.
 */
import sharp from "sharp";

/** The top and the bottom of the sky, the sun and the nearest ridge. */
const PALETTES = [
  ["#2b3a78", "#ffb38a", "#fff1c9", "#1b1f45"],
  ["#3d8fd6", "#d8f0ff", "#ffffff", "#14463f"],
  ["#5a2a7a", "#ff8f7a", "#ffe29a", "#2a1238"],
  ["#0d2440", "#4fa3a5", "#eaf7f2", "#071824"],
  ["#e58f55", "#ffe9bd", "#fffaf0", "#5b3224"],
] as const;

const RIDGES = 4;
const RIDGE_POINTS = 60;

/**
 * The polygon starts in the bottom left corner, follows the crest to the right and ends in the
 * bottom right one. The waves add up to at most 0.085, so the crest of layer 3, around 0.85 of the
 * height, stays inside the picture.
 */
function ridge(layer: number, variant: number, width: number, height: number): string {
  const points = Array.from({ length: RIDGE_POINTS + 1 }, (_, step) => {
    // Width over height makes a wider picture show more hills, not stretched ones.
    const phase = (step / RIDGE_POINTS) * (width / height) * (4 + layer) + variant * 2.3 + layer * 1.7;
    const wave = 0.055 * Math.sin(phase) + 0.022 * Math.sin(phase * 2.7) + 0.008 * Math.sin(phase * 6.1);
    return `${(step / RIDGE_POINTS) * width},${height * (0.52 + layer * 0.11 + wave)}`;
  });
  return `0,${height} ${points.join(" ")} ${width},${height}`;
}

/** A JPEG of hills under a sky. The same arguments always give the same picture. */
export function drawLandscape(variant: number, width: number, height: number): Promise<Buffer> {
  // Variant 7 takes the palette at index 2. A negative remainder finds none and falls back to the
  // first.
  const [zenith, horizon, sun, land] = PALETTES[variant % PALETTES.length] ?? PALETTES[0];
  const ridges = Array.from({ length: RIDGES }, (_, layer) => {
    const opacity = 0.25 + (0.65 * layer) / (RIDGES - 1);
    return `<polygon points="${ridge(layer, variant, width, height)}" fill="${land}" opacity="${opacity}"/>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <linearGradient id="sky" x2="0" y2="0.65"><stop stop-color="${zenith}"/><stop offset="1" stop-color="${horizon}"/></linearGradient>
    <rect width="100%" height="100%" fill="url(#sky)"/>
    <circle cx="${25 + ((variant * 37) % 50)}%" cy="33%" r="7%" fill="${sun}"/>
    ${ridges.join("")}
  </svg>`;
  return sharp(Buffer.from(svg)).jpeg({ quality: 88 }).toBuffer();
}
