import { expect, test } from "vitest";
import { computeVirtualStart, virtualStartForIndex } from "./virtual-window";

test.each([
  ["follows the scroll position, less the overscan", { scrollTop: 5600 }, 20],
  ["stays within the list", { scrollTop: 1e6 }, 760],
  ["distrusts an absurd row height", { scrollTop: 2400, avgHint: 1 }, 20],
  ["is the last one while glued to the bottom", { stickToBottom: true }, 760],
])("the window %s", (_, position, targetStart) => {
  const list = { msgsLength: 1000, windowSize: 240, overscan: 80, currentStart: undefined };
  const top = { scrollTop: 0, avgHint: undefined, stickToBottom: false };
  expect(computeVirtualStart({ ...list, ...top, ...position })).toMatchObject({ currentStart: 760, targetStart });
});

test("a window centres on a line as far as the list allows", () => {
  expect([10, 500, 900].map((index) => virtualStartForIndex(1000, index, 240))).toEqual([0, 380, 760]);
});
