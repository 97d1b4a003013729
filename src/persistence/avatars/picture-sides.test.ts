// @vitest-environment node
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { readPictureSides } from "./picture-sides";

const encoders: Record<string, (picture: Sharp) => Sharp> = {
  PNG: (picture) => picture.png(),
  JPEG: (picture) => picture.jpeg({ quality: 100 }),
  "progressive JPEG with a camera's notes": (picture) =>
    picture.withExif({ IFD0: { Model: "x" } }).jpeg({ progressive: true }),
  // Flattening removes the transparency, so this picture takes the plain lossy form, unlike the
  // next one.
  WebP: (picture) => picture.flatten().webp(),
  "WebP with transparency": (picture) => picture.webp(),
  "lossless WebP": (picture) => picture.webp({ lossless: true }),
};

test.each(Object.entries(encoders))("the sides of a %s are known before it is decoded", async (_, encode) => {
  // The sides differ, so swapped ones would be noticed, and both exceed 255, so one byte is not
  // enough: 700 is 2 × 256 + 188.
  const picture = sharp({ create: { width: 700, height: 300, channels: 4, background: "#ff000080" } });
  const bytes = await encode(picture).toBuffer();
  // Latin-1 turns each byte into one character with the same code, as the reader expects.
  expect(readPictureSides(bytes.toString("latin1"))).toEqual([700, 300]);
});

// In the last row an unknown marker comes before the frame marker, so the search stops there and
// finds no frame.
test.each(["GIF89a\x02\0\x02\0", '<svg xmlns="http://www.w3.org/2000/svg"/>', "\xff\xd8\xff\x01\xff\xc0"])(
  "%j has no sides that can be trusted",
  (bytes) => expect(readPictureSides(bytes)).toEqual([]),
);
