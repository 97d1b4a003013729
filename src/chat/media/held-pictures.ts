import { buildElement } from "../../core/dom/build-element";

const HELD_PICTURES = 40;
/** A thumbnail has some 200,000, and a photo that has none and is shown itself has millions. */
const MAX_HELD_PIXELS = 1_000_000;

/** By address. */
let held = new Map<string, HTMLImageElement>();

function isSmall({ naturalWidth, naturalHeight }: HTMLImageElement): boolean {
  return naturalWidth > 0 && naturalWidth * naturalHeight <= MAX_HELD_PIXELS;
}

/**
 * Holds the newest small pictures of a chat that is being left. Browsers soon forget a picture that nothing holds, and would
 * draw it some frames late when the chat opens again.
 */
export function holdPictures(lines: Element): void {
  const pictures = [...lines.querySelectorAll<HTMLImageElement>(".chat-file-img")].filter(isSmall).reverse();
  const addresses = new Set([...pictures.map(({ src }) => src), ...held.keys()]);
  held = new Map(
    [...addresses].slice(0, HELD_PICTURES).map((src) => [src, held.get(src) ?? buildElement("img", { src })]),
  );
}
