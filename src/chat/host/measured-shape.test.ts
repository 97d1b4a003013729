/*
 * Checks what a measured shape does to a preview: which marks its bubble gets, and which ratio
 * ends up on the button and in the cache. Each case builds a detached bubble, button and media
 * element.
 */
import { expect, test } from "vitest";
import { type Attributes, buildElement } from "../../core/dom/build-element";
import { getCachedMediaAspectRatio } from "../media/aspect-cache";
import { applyMediaAspectRatio } from "./measured-shape";

function preview(kind: "image" | "video", attributes: Attributes) {
  const media = buildElement(kind === "image" ? "img" : "video");
  const own = { class: "chat-file-preview", "data-file-kind": kind, "data-name": "a.webp", "data-size": 600_000 };
  const button = buildElement("button", { ...own, ...attributes }, [media]);
  return { media, button, bubble: buildElement("div", { class: "msg" }, [button]) };
}

// The ratio is 1 throughout, so the other conditions decide. A size of 600,000 bytes still makes a
// sticker and 600,001 does not; 20 and 80 seconds lie on either side of the 75-second limit.
test.each([
  ["a small square WebP", "image", {}, undefined, ["msgSticker"]],
  ["one byte more", "image", { "data-size": 600_001 }, undefined, []],
  ["a captioned one", "image", { "data-caption": "Кот" }, undefined, []],
  ["a short square video", "video", {}, 20, ["msgRoundVideo"]],
  ["a long one", "video", {}, 80, []],
  ["an album's tile", "video", { "data-media-fixed": 1 }, 20, []],
] as const)("the marks of %s", (_, kind, attributes, duration, marks) => {
  const { media, bubble } = preview(kind, attributes);
  applyMediaAspectRatio(media, 1, { duration });
  expect(Object.keys(bubble.dataset)).toEqual(marks);
});

test.each([
  ["image", 0.5, true],
  ["video", 1.5, false],
] as const)("a loaded %s ends with the ratio %d, which is cached", (kind, ratio, changed) => {
  // The kind doubles as the file id, so the two cases do not share a cache entry. The button
  // starts at 3 / 2: the image moves to 0.5, the video stays at 1.5.
  const { media, button } = preview(kind, { "data-file-id": kind });
  button.style.aspectRatio = "3 / 2";
  expect(applyMediaAspectRatio(media, 0.5)).toBe(changed);
  expect(getCachedMediaAspectRatio(kind)).toBe(ratio);
});
