// Renders the PNG icons from the mark. Run `npm run icons` after changing public/icons/icon.svg.
import sharp from "sharp";

const FOLDER = "public/icons";
const SIZES_PX = [192, 512];
const APP_BACKGROUND = "#0b0f14";
/** Launchers crop an app icon to their own shape, so the mark keeps this share of each side clear. */
const SAFE_MARGIN = 0.2;

function renderMark(size: number) {
  return sharp(`${FOLDER}/icon.svg`).resize(size, size).png({ palette: true, dither: 0 });
}

for (const size of SIZES_PX) {
  // Transparent around the mark and inside its cells: a notification badge shows only the silhouette.
  await renderMark(size).toFile(`${FOLDER}/icon-${size}.png`);

  const margin = Math.round(size * SAFE_MARGIN);
  await renderMark(size - 2 * margin)
    .flatten({ background: APP_BACKGROUND })
    .extend({ top: margin, right: margin, bottom: margin, left: margin, background: APP_BACKGROUND })
    .toFile(`${FOLDER}/icon-app-${size}.png`);
}
