/*
 * Checks which indices an album covers and which index follows, for runs that are too long or are
 * split by a pause, a caption or a forward.
 */
import { expect, test } from "vitest";
import { incoming } from "../../testing/messages";
import { resolveMediaAlbum } from "./media-album";

const photo = (id: number, text = "") => incoming(id, { text, attachment: { kind: "file", name: "a.jpg", size: 1 } });
const run = Array.from({ length: 20 }, (_, index) => photo(index + 1));

// The columns are messages, index asked for, first and last album index, and next index. Index 15
// of 20 photos gives a window from 15 - 12 + 1 = 4 up to 15, so nothing follows.
test.each([
  ["late in a long run", run, 15, [4, 15], null],
  ["early in a long run", run, 4, [0, 11], 5],
  ["before a long pause", [photo(1), photo(101), photo(231)], 1, [0, 1], null],
  ["under a caption", [photo(1, "Вид"), photo(2), photo(3)], 1, [0, 2], 2],
  ["before another caption", [photo(1, "Вид"), photo(2), photo(3, "Лес")], 0, [0, 1], 1],
  ["after another album", [photo(1, "Вид"), photo(2), photo(3, "Лес"), photo(4)], 3, [2, 3], null],
  ["beside a forwarded one", [photo(1), photo(2), { ...photo(3), forward: { from: "9" } }], 1, [0, 1], null],
])("the album of a photo %s", (_, messages, index, ends, nextIdx) => {
  const album = resolveMediaAlbum(messages, index);
  expect([[album?.indices[0], album?.indices.at(-1)], album?.nextIdx]).toEqual([ends, nextIdx]);
});
