import { buildElement } from "../dom/build-element";

const SIDE_PX = 8;
/** Some browsers change each level by a little, which nobody sees. */
const UNSEEN_LEVEL = 8;

export function isBlankCanvas(context: CanvasRenderingContext2D): boolean {
  const { width, height } = context.canvas;
  return !context.getImageData(0, 0, width, height).data.some((level) => level > UNSEEN_LEVEL);
}

/** Whether the browser resists fingerprinting so that it gives out noise for whatever was drawn, even for an empty canvas. */
export function givesOutNoise(): boolean {
  const context = buildElement("canvas", { width: SIDE_PX, height: SIDE_PX }).getContext("2d");
  return context !== null && !isBlankCanvas(context);
}
