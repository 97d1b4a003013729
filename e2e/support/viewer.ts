/*
 * These helpers drive the file viewer in a browser and make the files to show in it. The page
 * helpers act and then wait for the visible result, so a test can go on as soon as they resolve.
 * The media makers need no stored fixtures: the WAV and the PDFs are built from text and numbers,
 * and the clip is recorded in the page that is passed in.
 */
import { expect, type Locator, type Page } from "@playwright/test";

export const viewer = (page: Page): Locator => page.locator(".modal-viewer[role=dialog]");

export async function openInViewer(page: Page, name: string): Promise<void> {
  await page.locator(`.chat-host button[data-action="open-file-viewer"][data-name="${name}"]`).first().click();
  await expect(viewer(page)).toHaveAttribute("aria-label", name);
}

export async function openFilesPage(page: Page): Promise<void> {
  await page.keyboard.press("F7");
  await expect(page.locator(".page-files")).toBeVisible();
}

export function naturalWidth(image: Locator): Promise<number> {
  return image.evaluate((element: HTMLImageElement) => element.naturalWidth);
}

/** A silent 8-bit mono recording. */
export function silentWav(seconds = 1): Buffer {
  // At 8000 one-byte samples a second, this is also the size of the data: one second gives 8000
  // bytes, and 8036 in the RIFF size field.
  const samples = 8000 * seconds;
  const header = Buffer.from("RIFF....WAVEfmt ....................data....");
  // Keys are byte offsets into the 44-byte header. Two of the values each fill a pair of 16-bit
  // fields, low half first: 0x1_0001 is PCM and one channel, 0x8_0001 is one byte per sample frame
  // and 8 bits per sample.
  const numbers = { 4: 36 + samples, 16: 16, 20: 0x1_0001, 24: 8000, 28: 8000, 32: 0x8_0001, 40: samples };
  for (const [offset, value] of Object.entries(numbers)) header.writeUInt32LE(value, Number(offset));
  // Unsigned 8-bit audio has its silence at the midpoint, 128, and not at 0.
  return Buffer.concat([header, Buffer.alloc(samples, 128)]);
}

export const BLANK_PDF = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 420 595]>>endobj
trailer<</Root 1 0 R>>`;

/** All of its page is a link. */
export const LINKING_PDF = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 420 595]/Annots[4 0 R]>>endobj
4 0 obj<</Type/Annot/Subtype/Link/Rect[0 0 420 595]/A<</S/URI/URI(http://elsewhere.localhost/)>>>>endobj
trailer<</Root 1 0 R>>`;

/** A short WebM clip, recorded by the browser itself from a canvas. */
export async function recordClip(page: Page): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 640, height: 360 });
    const context = canvas.getContext("2d");
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: "video/webm;codecs=vp8" });
    // Listens before the recording starts. With no time slice given to start(), the data comes in
    // one piece after stop().
    const recorded = new Promise<BlobEvent>((done) => recorder.addEventListener("dataavailable", done));
    recorder.start();
    for (let frame = 0; context && frame < 60; frame++) {
      context.fillStyle = `hsl(${frame * 4} 60% 50%)`;
      context.fillRect(0, 0, canvas.width, canvas.height);
      // Waits for a frame between paints, so that the canvas stream gets changing pictures.
      await new Promise(requestAnimationFrame);
    }
    recorder.stop();
    // The bytes leave the page as a plain array of numbers, and become a Buffer again in Node.
    return [...new Uint8Array(await (await recorded).data.arrayBuffer())];
  });
  return Buffer.from(bytes);
}
